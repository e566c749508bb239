<xsl:stylesheet version="1.0" xmlns:xsl="http://www.w3.org/1999/XSL/Transform"
                xmlns:xsd="http://www.w3.org/2001/XMLSchema" exclude-result-prefixes="xsd">
  <!-- A page for each message of messages.xsd. The four stylesheets of this folder do not share templates, so that
       each can be replaced, or translated as messages.de.xsl, alone. -->
  <xsl:output method="html" indent="no" encoding="UTF-8"/>
  <xsl:key name="set" match="xsd:schema/*" use="@name"/>

  <xsl:template match="/">
    <xsl:apply-templates select="xsd:schema/xsd:element" mode="page"/>
  </xsl:template>

  <xsl:template match="xsd:element" mode="page">
    <xsl:variable name="info" select="xsd:annotation/xsd:appinfo/*"/>
    <xsl:variable name="name" select="$info[local-name() = 'MtfIdentifier']"/>
    <xsl:variable name="rules" select="$info[local-name() = 'MtfStructuralRelationshipRule']"/>
    <split name="messages{@name}.html">
      <xsl:call-template name="head"><xsl:with-param name="title" select="$name"/></xsl:call-template>
      <body>
        <h1><xsl:value-of select="$name"/></h1>
        <p><xsl:value-of select="$info[local-name() = 'MtfName']"/></p>
        <h2>Sets</h2>
        <table>
          <tr><th>No.</th><th>Set</th><th>Begins with</th><th>Use</th><th></th></tr>
          <xsl:apply-templates select="xsd:complexType/xsd:sequence/*"/>
        </table>
        <xsl:if test="$rules">
          <h2>Rules</h2>
          <ul><xsl:for-each select="$rules"><li><code><xsl:value-of select="."/></code></li></xsl:for-each></ul>
          <xsl:call-template name="how-to-read-rules"/>
        </xsl:if>
      </body>
      <xsl:text>&#10;</xsl:text>
    </split>
    <xsl:text>&#10;</xsl:text>
  </xsl:template>

  <!-- A set -->
  <xsl:template match="xsd:element">
    <xsl:variable name="info" select="xsd:annotation/xsd:appinfo/*"/>
    <xsl:variable name="extension" select="xsd:complexType/xsd:complexContent/xsd:extension"/>
    <xsl:variable name="type" select="substring-after(concat(@type, $extension/@base), ':')"/>
    <xsl:variable name="name" select="$info[local-name() = 'SetFormatPositionName']"/>
    <tr>
      <td><xsl:value-of select="$extension/xsd:attribute[@name = 'setSeq']/@fixed"/></td>
      <td>
        <xsl:call-template name="indent"/>
        <a href="sets{$type}.html">
          <xsl:value-of select="$name"/>
          <xsl:if test="not($name)"><xsl:value-of select="@name"/></xsl:if>
        </a>
      </td>
      <td>
        <xsl:for-each select="document('sets.xsd')">
          <code><xsl:value-of select="key('set', $type)//xsd:attribute[@name = 'setid']/@fixed"/></code>
        </xsl:for-each>
      </td>
      <td><xsl:call-template name="use"/></td>
      <td><xsl:value-of select="$info[local-name() = 'SetFormatPositionUseDescription']"/></td>
    </tr>
  </xsl:template>

  <!-- A segment -->
  <xsl:template match="xsd:element[xsd:complexType/xsd:sequence]">
    <xsl:variable name="name" select="xsd:annotation/xsd:appinfo/*[local-name() = 'SegmentStructureName']"/>
    <tr class="group">
      <td></td>
      <td colspan="2"><xsl:call-template name="indent"/>Segment <xsl:value-of select="$name"/></td>
      <td><xsl:call-template name="use"/></td>
      <td></td>
    </tr>
    <xsl:apply-templates select="xsd:complexType/xsd:sequence/*"/>
  </xsl:template>

  <xsl:template match="xsd:choice">
    <xsl:variable name="type" select="normalize-space(xsd:annotation/xsd:appinfo/*[local-name() = 'AlternativeType'])"/>
    <tr class="group">
      <td></td>
      <td colspan="4">
        <xsl:call-template name="indent"/>
        <xsl:choose>
          <xsl:when test="$type = 'Mutually Exclusive, One Required'">Exactly one of these:</xsl:when>
          <xsl:when test="$type = 'At Least One Required'">At least one of these:</xsl:when>
          <xsl:otherwise>One of these, or none:</xsl:otherwise>
        </xsl:choose>
      </td>
    </tr>
    <xsl:apply-templates select="*"/>
  </xsl:template>

  <xsl:template match="xsd:annotation"/>

  <!-- What stands in a segment or in a choice is moved in. -->
  <xsl:template name="indent">
    <xsl:for-each select="ancestor::xsd:element[position() != last()] | ancestor::xsd:choice">
      <span class="indent"></span>
    </xsl:for-each>
  </xsl:template>

  <xsl:template name="use">
    <xsl:variable name="category" select="normalize-space(xsd:annotation/xsd:appinfo/*[local-name() = 'OccurrenceCategory'])"/>
    <xsl:variable name="is-undescribed-set" select="not(xsd:annotation/xsd:appinfo or xsd:complexType/xsd:sequence)"/>
    <xsl:variable name="is-alternative" select="parent::xsd:choice | parent::xsd:sequence[parent::xsd:choice]"/>
    <xsl:choose>
      <xsl:when test="$is-alternative"/>
      <xsl:when test="$category = 'Mandatory' or $is-undescribed-set and not(@minOccurs = 0)">required</xsl:when>
      <xsl:when test="$category = 'Conditional'">depends on the rules</xsl:when>
      <xsl:otherwise>optional</xsl:otherwise>
    </xsl:choose>
    <xsl:if test="@maxOccurs = 'unbounded' or @maxOccurs &gt; 1">
      <xsl:if test="not($is-alternative)">, </xsl:if>
      <xsl:if test="@maxOccurs != 'unbounded'">up to <xsl:value-of select="@maxOccurs"/> times</xsl:if>
      <xsl:if test="@maxOccurs = 'unbounded'">may repeat</xsl:if>
    </xsl:if>
  </xsl:template>

  <xsl:template name="how-to-read-rules">
    <details>
      <summary>How to read the rules</summary>
      <table>
        <tr><td><code>[3]F2</code></td><td>the second field of set 3</td></tr>
        <tr><td><code>[3]FG,ZF2</code></td><td>the second field in every repeated group of set 3</td></tr>
        <tr><td><code>[5S],A</code></td><td>an occurrence of the segment that begins with set 5, and the same one wherever the
          letter stands again; <code>,Z</code> every occurrence, <code>,N</code> any one</td></tr>
        <tr><td><code>R</code> <code>P</code></td><td>required, not allowed: if the condition in parentheses holds</td></tr>
        <tr><td><code>RP</code></td><td>required if the condition holds, and not allowed if it does not</td></tr>
        <tr><td><code>A/X/</code></td><td>always has the value X</td></tr>
        <tr><td><code>EQ/X/|/Y/</code></td><td>is X or Y; <code>!EQ</code> is neither</td></tr>
        <tr><td><code>=</code> <code>&lt;</code> <code>&gt;</code></td><td>compare numbers, behind <code>@</code> the number of
          occurrences</td></tr>
        <tr><td><code>@</code> <code>!@</code></td><td>is there, is missing</td></tr>
        <tr><td><code>=FF20-1</code></td><td>is written in the format with these numbers</td></tr>
        <tr><td><code>&amp;</code> <code>|</code></td><td>and, or</td></tr>
      </table>
    </details>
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
        a { color: #05a } code, pre { font: 14px/1.5 monospace } .indent { display: inline-block; width: 1.5em }
      </style>
    </head>
  </xsl:template>
</xsl:stylesheet>
