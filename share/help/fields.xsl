<xsl:stylesheet version="1.0" xmlns:xsl="http://www.w3.org/1999/XSL/Transform"
                xmlns:xsd="http://www.w3.org/2001/XMLSchema" exclude-result-prefixes="xsd">
  <!-- A page for each type of fields.xsd. -->
  <xsl:output method="html" indent="no" encoding="UTF-8"/>
  <xsl:key name="type" match="xsd:schema/xsd:simpleType" use="@name"/>
  <xsl:key name="use" match="xsd:extension[starts-with(@base, 'f:')]" use="substring-after(@base, ':')"/>

  <xsl:template match="/">
    <xsl:apply-templates select="xsd:schema/xsd:simpleType | xsd:schema/xsd:complexType"/>
  </xsl:template>

  <xsl:template match="xsd:simpleType">
    <xsl:call-template name="page"><xsl:with-param name="description" select="."/></xsl:call-template>
  </xsl:template>

  <!-- Free text, and the blank: a simple type says what they can hold. -->
  <xsl:template match="xsd:complexType">
    <xsl:variable name="base" select="xsd:simpleContent/xsd:extension/@base"/>
    <xsl:call-template name="page">
      <xsl:with-param name="description" select="key('type', $base) | key('type', substring-after($base, ':'))"/>
    </xsl:call-template>
  </xsl:template>

  <xsl:template name="page">
    <xsl:param name="description"/>
    <xsl:variable name="type" select="@name"/>
    <xsl:variable name="info" select="$description/xsd:annotation/xsd:appinfo/*"/>
    <xsl:variable name="restriction" select="$description/xsd:restriction"/>
    <xsl:variable name="measured" select="$restriction[xsd:length or xsd:minLength/@value &gt; 0 and xsd:maxLength/@value &gt; 0]"/>
    <xsl:variable name="title">
      <xsl:value-of select="$info[local-name() = 'FudName']"/>
      <xsl:if test="not($info[local-name() = 'FudName'] != '')"><xsl:value-of select="substring-before(concat(@name, 'Type'), 'Type')"/></xsl:if>
    </xsl:variable>
    <split name="fields{@name}.html">
      <xsl:call-template name="head"><xsl:with-param name="title" select="$title"/></xsl:call-template>
      <body>
        <h1><xsl:value-of select="$title"/></h1>
        <p><xsl:value-of select="$info[local-name() = 'FudExplanation']"/></p>
        <p><xsl:value-of select="$info[local-name() = 'InputAssistance']"/></p>
        <table>
          <xsl:call-template name="row">
            <xsl:with-param name="name">Characters</xsl:with-param>
            <xsl:with-param name="from" select="$measured/*[self::xsd:length or self::xsd:minLength]/@value | $info[not($measured)][local-name() = 'MinimumLength']"/>
            <xsl:with-param name="to" select="$measured/*[self::xsd:length or self::xsd:maxLength]/@value | $info[not($measured)][local-name() = 'MaximumLength']"/>
          </xsl:call-template>
          <xsl:call-template name="row">
            <xsl:with-param name="name">Values</xsl:with-param>
            <xsl:with-param name="from" select="$restriction/xsd:minInclusive/@value | $info[local-name() = 'StartValue']"/>
            <xsl:with-param name="to" select="$restriction/xsd:maxInclusive/@value | $info[local-name() = 'FinishValue']"/>
          </xsl:call-template>
          <xsl:call-template name="row">
            <xsl:with-param name="name">Decimal places</xsl:with-param>
            <xsl:with-param name="from" select="$info[local-name() = 'MinimumDecimalPlaces']"/>
            <xsl:with-param name="to" select="$info[local-name() = 'MaximumDecimalPlaces']"/>
          </xsl:call-template>
          <xsl:for-each select="$restriction/xsd:pattern">
            <tr><th>Pattern</th><td><code><xsl:value-of select="@value"/></code></td></tr>
          </xsl:for-each>
        </table>
        <xsl:if test="$restriction/xsd:enumeration">
          <h2>Values</h2>
          <table>
            <xsl:for-each select="$restriction/xsd:enumeration/xsd:annotation/xsd:appinfo[*[local-name() = 'DataCode'] != '' and *[local-name() = 'DataItem'] != '']">
              <tr>
                <td><code><xsl:value-of select="*[local-name() = 'DataCode']"/></code></td>
                <td><xsl:value-of select="*[local-name() = 'DataItem']"/></td>
                <td><xsl:value-of select="*[local-name() = 'Explanation']"/></td>
              </tr>
            </xsl:for-each>
          </table>
        </xsl:if>
        <xsl:for-each select="document('sets.xsd')">
          <xsl:variable name="sets" select="key('use', $type)/ancestor::*[parent::xsd:schema]"/>
          <xsl:if test="$sets">
            <h2>Sets with this field</h2>
            <ul>
              <xsl:for-each select="$sets">
                <xsl:variable name="name" select="(. | xsd:complexType)/xsd:annotation/xsd:appinfo/*[local-name() = 'SetFormatName']"/>
                <li><a href="sets{@name}.html">
                  <xsl:value-of select="$name"/>
                  <xsl:if test="not($name != '')"><xsl:value-of select="substring-before(concat(@name, 'Type'), 'Type')"/></xsl:if>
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

  <!-- "3 to 16", or one number; nothing when it is not known. -->
  <xsl:template name="row">
    <xsl:param name="name"/>
    <xsl:param name="from"/>
    <xsl:param name="to"/>
    <xsl:if test="$to">
      <tr>
        <th><xsl:value-of select="$name"/></th>
        <td><xsl:if test="$from[normalize-space() != normalize-space($to)]"><xsl:value-of select="$from"/> to </xsl:if><xsl:value-of select="$to"/></td>
      </tr>
    </xsl:if>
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
        code { font: 14px/1.5 monospace }
      </style>
    </head>
  </xsl:template>
</xsl:stylesheet>
