interface InputFont {
  size: string
  minisize: string
  bold: string
  color: string
}

/** The settings that stand for "nobody chose": the theme's own look holds there. */
const standardLook = ['9pt', '12pt', '13pt', '360', '#4c4c4c', '']

/** Style rules that give the inputs inside a scope the font of the page-wide settings, as far as somebody chose one. */
export function inputFontRules(scope: string, font: InputFont | undefined): string {
  if (!font) return ''
  const { size, minisize, bold, color } = font
  const rule = (inputs: string, look: Record<string, string>) => {
    const chosen = Object.entries(look).filter(([, value]) => !standardLook.includes(value))
    const declarations = chosen.map(([name, value]) => `${name}:${value}`).join(';')
    return declarations && `${scope} ${inputs}{${declarations}}`
  }
  return [
    rule(':is(.el-input__inner,.el-textarea__inner,.field-input)', {
      color,
      'font-size': size,
      'font-weight': bold,
    }),
    rule('.el-input--small :is(.el-input__inner,.el-textarea__inner)', { 'font-size': minisize }),
  ].join('\n')
}
