<xsl:stylesheet version="1.0" xmlns:xsl="http://www.w3.org/1999/XSL/Transform"
                xmlns:xsd="http://www.w3.org/2001/XMLSchema" exclude-result-prefixes="xsd">
  <!-- A page for each use of a type of composites.xsd: one appinfo describes one use. -->
  <xsl:output method="html" indent="no" encoding="UTF-8"/>
  <xsl:key name="field" match="xsd:schema/xsd:simpleType" use="@name"/>
  <xsl:key name="use" match="xsd:attribute[@name = 'ffirnFudn'][not(starts-with(../@base, 'f:'))]"
           use="concat(number(substring-before(translate(@fixed, '/F', '-'), '-')), '-', number(substring-after(translate(@fixed, '/F', '-'), '-')))"/>

  <xsl:template match="/">
    <xsl:apply-templates select="xsd:schema//xsd:appinfo[not(ancestor::xsd:sequence)]"/>
  </xsl:template>

  <xsl:template match="xsd:appinfo">
    <xsl:variable name="definition" select="ancestor::*[parent::xsd:schema]"/>
    <xsl:variable name="numbers"
                  select="concat(number(*[local-name() = 'FieldFormatIndexReferenceNumber']), '-', number(*[local-name() = 'FudNumber']))"/>
    <xsl:variable name="name">
      <xsl:value-of select="*[local-name() = 'FudName']"/>
      <xsl:if test="not(*[local-name() = 'FudName'] != '')"><xsl:value-of select="substring-before(concat($definition/@name, 'Type'), 'Type')"/></xsl:if>
    </xsl:variable>
    <split name="composites{$numbers}.html">
      <xsl:call-template name="head"><xsl:with-param name="title" select="$name"/></xsl:call-template>
      <body>
        <h1><xsl:value-of select="$name"/></h1>
        <p><xsl:value-of select="*[local-name() = 'FudExplanation']"/></p>
        <h2>Parts</h2>
        <p>They are written one after the other, with nothing between them.</p>
        <table>
          <tr><th>Part</th><th>Holds</th></tr>
          <xsl:for-each select="$definition//xsd:sequence/xsd:element">
            <!-- Without its prefix, if it has one -->
            <xsl:variable name="type" select="substring(@type, string-length(substring-before(@type, ':')) + contains(@type, ':') + 1)"/>
            <tr>
              <td><xsl:value-of select="@name"/></td>
              <td>
                <a href="fields{$type}.html">
                  <xsl:for-each select="document('fields.xsd')">
                    <xsl:variable name="part" select="key('field', $type)/xsd:annotation/xsd:appinfo/*[local-name() = 'FudName']"/>
                    <xsl:value-of select="$part"/>
                    <xsl:if test="not($part != '')"><xsl:value-of select="substring-before(concat($type, 'Type'), 'Type')"/></xsl:if>
                  </xsl:for-each>
                </a>
              </td>
            </tr>
          </xsl:for-each>
        </table>
        <xsl:for-each select="document('sets.xsd')">
          <xsl:variable name="sets" select="key('use', $numbers)/ancestor::*[parent::xsd:schema]"/>
          <xsl:if test="$sets">
            <h2>Sets with this field</h2>
            <ul>
              <xsl:for-each select="$sets">
                <xsl:variable name="set" select="(. | xsd:complexType)/xsd:annotation/xsd:appinfo/*[local-name() = 'SetFormatName']"/>
                <li><a href="sets{@name}.html">
                  <xsl:value-of select="$set"/>
                  <xsl:if test="not($set != '')"><xsl:value-of select="substring-before(concat(@name, 'Type'), 'Type')"/></xsl:if>
                </a></li>
              </xsl:for-each>
            </ul>
          </xsl:if>
        </xsl:for-each>
      </body>
      <xsl:text>&#10;</xsl:text>
    </split>
    <xsl:text>&#10;</xsl:text>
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
        tr { border-bottom: 1px solid #ddd } th { color: #666; font-weight: normal } a { color: #05a }
      </style>
    </head>
  </xsl:template>
</xsl:stylesheet>
