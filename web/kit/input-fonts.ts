interface InputFont {
  size: string
  minisize: string
  bold: string
  color: string
}

/** Style rules that give the inputs inside a scope the font of the page-wide settings. */
export function inputFontRules(scope: string, font: InputFont | undefined): string {
  if (!font) return ''
  const { size, minisize, bold, color } = font
  const rule = (inputs: string, size: string) =>
    `${scope} ${inputs} .el-input__inner{color:${color};font-size:${size};font-weight:${bold}}`
  return [
    rule('.el-input', size),
    rule('.el-input--small', minisize),
    `${scope} .el-textarea__inner{color:${color};font-size:${size} !important}`,
    `${scope} .el-input--small .el-textarea__inner,${scope} .el-textarea--small .el-textarea__inner{color:${color};font-size:${minisize} !important}`,
  ].join('\n')
}
