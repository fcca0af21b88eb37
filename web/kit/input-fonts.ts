interface InputFont {
  size: string
  /** For the smallest inputs. */
  minisize: string
  bold: string
  color: string
}

/**
 * Style rules that give the inputs inside a scope the font of the page-wide settings, as far as somebody chose another
 * one than the usual.
 */
export function inputFontRules(scope: string, font: InputFont | undefined, usual: InputFont): string {
  if (!font) return ''
  const chosen = (name: keyof InputFont) => (font[name] !== usual[name] && font[name]) || undefined
  const rule = (inputs: string, look: Record<string, string | undefined>) => {
    const declarations = Object.entries(look).flatMap(([name, value]) => (value ? `${name}:${value}` : []))
    return declarations.length ? `${scope} ${inputs}{${declarations.join(';')}}` : ''
  }
  return [
    rule(':is(.el-input__inner,.el-textarea__inner,.field-input)', {
      color: chosen('color'),
      'font-size': chosen('size'),
      'font-weight': chosen('bold'),
    }),
    // The size above would reach these too.
    rule('.el-input--small :is(.el-input__inner,.el-textarea__inner)', {
      'font-size': chosen('size') || chosen('minisize') ? font.minisize : undefined,
    }),
  ].join('\n')
}
