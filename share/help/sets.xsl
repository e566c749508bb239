<xsl:stylesheet version="1.0" xmlns:xsl="http://www.w3.org/1999/XSL/Transform"
                xmlns:xsd="http://www.w3.org/2001/XMLSchema" exclude-result-prefixes="xsd">
  <!-- A page for each set of sets.xsd, and one for lines of a message that are no set. -->
  <xsl:output method="html" indent="no" encoding="UTF-8"/>
  <xsl:key name="field" match="xsd:schema/xsd:simpleType" use="@name"/>
  <xsl:key name="composite" match="xsd:appinfo"
           use="concat(number(*[local-name() = 'FieldFormatIndexReferenceNumber']), '-', number(*[local-name() = 'FudNumber']))"/>
  <xsl:key name="composite-type" match="xsd:appinfo[not(ancestor::xsd:sequence)]" use="ancestor::*[parent::xsd:schema]/@name"/>
  <xsl:key name="use" match="xsd:element"
           use="substring-after(concat(@type, xsd:complexType/xsd:complexContent/xsd:extension/@base), ':')"/>

  <xsl:template match="/">
    <xsl:apply-templates select="xsd:schema/xsd:complexType[@name != 'SetBaseType'] | xsd:schema/xsd:element[xsd:complexType]" mode="page"/>
    <split name="setsUnrecognised.html">
      <xsl:call-template name="head"><xsl:with-param name="title">Unrecognised line</xsl:with-param></xsl:call-template>
      <body>
        <h1>Unrecognised line</h1>
        <p>This line does not begin like any set of the message. It is kept as it is.</p>
      </body>
      <xsl:text>&#10;</xsl:text>
    </split>
    <xsl:text>&#10;</xsl:text>
  </xsl:template>

  <!-- A type with a name, or an element around one without -->
  <xsl:template match="xsd:complexType | xsd:element" mode="page">
    <xsl:variable name="type" select="@name"/>
    <xsl:variable name="definition" select=". | xsd:complexType"/>
    <xsl:variable name="info" select="$definition/xsd:annotation/xsd:appinfo/*"/>
    <xsl:variable name="inside" select="$definition | $definition/xsd:complexContent/xsd:extension"/>
    <xsl:variable name="setid" select="$inside/xsd:attribute[@name = 'setid']/@fixed"/>
    <xsl:variable name="content" select="$inside/xsd:sequence/xsd:element"/>
    <xsl:variable name="group" select="$content[@name = 'GroupOfFields']"/>
    <xsl:variable name="fields" select="$content[@name != 'GroupOfFields'] | $group/xsd:complexType/xsd:sequence/xsd:element"/>
    <xsl:variable name="is-table" select="normalize-space($info[local-name() = 'ColumnarIndicator']) = 'Y'"/>
    <xsl:variable name="title">
      <xsl:value-of select="$info[local-name() = 'SetFormatName']"/>
      <xsl:if test="not($info[local-name() = 'SetFormatName'] != '')"><xsl:value-of select="substring-before(concat(@name, 'Type'), 'Type')"/></xsl:if>
    </xsl:variable>
    <split name="sets{@name}.html">
      <xsl:call-template name="head"><xsl:with-param name="title" select="$title"/></xsl:call-template>
      <body>
        <h1><xsl:value-of select="$title"/></h1>
        <pre>
          <xsl:value-of select="$setid"/>
          <xsl:if test="$is-table"><xsl:text>&#10;</xsl:text></xsl:if>
          <xsl:for-each select="$fields">
            <xsl:variable name="header" select="xsd:annotation/xsd:appinfo/*[local-name() = 'ColumnHeader'][$is-table]"/>
            <xsl:text>/</xsl:text><xsl:value-of select="normalize-space($header)"/>
            <xsl:if test="not($header)"><xsl:call-template name="field-name"/></xsl:if>
          </xsl:for-each>
          <xsl:if test="$is-table"><xsl:text>&#10;</xsl:text></xsl:if>
          <xsl:if test="$group">/...</xsl:if>
          <xsl:text>//</xsl:text>
        </pre>
        <h2>Fields</h2>
        <table>
          <tr><th>No.</th><th>Field</th><th>Use</th><th>Holds</th><th></th></tr>
          <xsl:for-each select="$fields">
            <xsl:if test="$group and count(. | $group/xsd:complexType/xsd:sequence/xsd:element[1]) = 1">
              <tr class="group">
                <td></td>
                <td colspan="4">
                  <xsl:text>These fields may be repeated together</xsl:text>
                  <xsl:if test="$group/@maxOccurs != 'unbounded'">, up to <xsl:value-of select="$group/@maxOccurs"/> times</xsl:if>
                  <xsl:text>:</xsl:text>
                </td>
              </tr>
            </xsl:if>
            <xsl:apply-templates select="."><xsl:with-param name="number" select="position()"/></xsl:apply-templates>
          </xsl:for-each>
        </table>
        <xsl:for-each select="document('messages.xsd')">
          <xsl:variable name="messages" select="key('use', $type)/ancestor::xsd:element[parent::xsd:schema]"/>
          <xsl:if test="$messages">
            <h2>Messages with this set</h2>
            <ul>
              <xsl:for-each select="$messages">
                <li><a href="messages{@name}.html"><xsl:value-of select="xsd:annotation/xsd:appinfo/*[local-name() = 'MtfIdentifier']"/></a></li>
              </xsl:for-each>
            </ul>
          </xsl:if>
        </xsl:for-each>
      </body>
      <xsl:text>&#10;</xsl:text>
    </split>
    <xsl:text>&#10;</xsl:text>
  </xsl:template>

  <xsl:template match="xsd:element">
    <xsl:param name="number"/>
    <xsl:variable name="info" select="xsd:annotation/xsd:appinfo/*"/>
    <xsl:variable name="category" select="normalize-space($info[local-name() = 'OccurrenceCategory'])"/>
    <tr>
      <td><xsl:value-of select="$number"/></td>
      <td><xsl:call-template name="field-name"/></td>
      <td>
        <xsl:choose>
          <xsl:when test="$category = 'Mandatory' or not(@minOccurs = 0)">required</xsl:when>
          <xsl:when test="$category = 'Conditional'">depends on the rules</xsl:when>
          <xsl:otherwise>optional</xsl:otherwise>
        </xsl:choose>
      </td>
      <td><xsl:apply-templates select=".//xsd:extension"/></td>
      <td><xsl:value-of select="$info[local-name() = 'FieldFormatPositionConcept']"/></td>
    </tr>
  </xsl:template>

  <!-- One of the formats that a field can have -->
  <xsl:template match="xsd:extension">
    <!-- Without its prefix, if it has one -->
    <xsl:variable name="type" select="substring(@base, string-length(substring-before(@base, ':')) + contains(@base, ':') + 1)"/>
    <xsl:variable name="info" select="ancestor::xsd:element[1]/xsd:annotation/xsd:appinfo/*"/>
    <xsl:variable name="descriptor" select="$info[local-name() = 'FieldDescriptor']"/>
    <xsl:variable name="written" select="translate(xsd:attribute[@name = 'ffirnFudn']/@fixed, '/F', '-')"/>
    <xsl:variable name="numbers" select="concat(number(substring-before($written, '-')), '-', number(substring-after($written, '-')))"/>
    <div>
      <xsl:if test="$descriptor"><code><xsl:value-of select="normalize-space($descriptor)"/>:</code><xsl:text> </xsl:text></xsl:if>
      <xsl:choose>
        <xsl:when test="not(starts-with(@base, 'f:'))">
          <xsl:for-each select="document('composites.xsd')">
            <!-- A field without numbers has the first use of its type. -->
            <xsl:variable name="use" select="key('composite', $numbers) | key('composite-type', $type)[$numbers = 'NaN-NaN'][1]"/>
            <a href="composites{number($use/*[local-name() = 'FieldFormatIndexReferenceNumber'])}-{number($use/*[local-name() = 'FudNumber'])}.html">
              <xsl:call-template name="format-name">
                <xsl:with-param name="info" select="$use"/><xsl:with-param name="type" select="$type"/>
              </xsl:call-template>
            </a>
          </xsl:for-each>
        </xsl:when>
        <xsl:otherwise>
          <a href="fields{$type}.html">
            <xsl:for-each select="document('fields.xsd')">
              <xsl:call-template name="format-name">
                <xsl:with-param name="info" select="key('field', $type)/xsd:annotation/xsd:appinfo"/><xsl:with-param name="type" select="$type"/>
              </xsl:call-template>
            </xsl:for-each>
          </a>
        </xsl:otherwise>
      </xsl:choose>
      <xsl:if test="$info[local-name() = 'AssignedFfirnFudUseDescription']">
        <br/><xsl:value-of select="$info[local-name() = 'AssignedFfirnFudUseDescription']"/>
      </xsl:if>
    </div>
  </xsl:template>

  <xsl:template name="format-name">
    <xsl:param name="info"/>
    <xsl:param name="type"/>
    <xsl:variable name="name" select="$info/*[local-name() = 'FudName']"/>
    <xsl:value-of select="$name"/>
    <xsl:if test="not($name != '')"><xsl:value-of select="substring-before(concat($type, 'Type'), 'Type')"/></xsl:if>
  </xsl:template>

  <xsl:template name="field-name">
    <xsl:variable name="name" select="xsd:annotation/xsd:appinfo/*[local-name() = 'FieldFormatPositionName']"/>
    <xsl:value-of select="normalize-space($name)"/>
    <xsl:if test="not($name)"><xsl:value-of select="@name"/></xsl:if>
  </xsl:template>

  <xsl:template name="head">
    <xsl:param name="title"/>
    <head>
      <meta charset="utf-8"/>
      <title><xsl:value-of select="$title"/></title>
      <style>
        body { font: 16px/1.5 sans-serif; color: #222; max-width: 60em; margin: 2em auto; padding: 0 1em }
        h1, h2 { line-height: 1.2; font-weight: 600 } h2 { font-size: 1.2em; margin-top: 2em }
        table { border-collapse: collapse } th, td { text-align: start; vertical-align: top; padding: .3em 1.5em .3em 0 }
        tr { border-bottom: 1px solid #ddd } th, .group { color: #666; font-weight: normal }
        a { color: #05a } code, pre { font: 14px/1.5 monospace }
      </style>
    </head>
  </xsl:template>
</xsl:stylesheet>
