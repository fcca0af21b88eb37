/** Whether a formatted text shows nothing: empty lines alone are markup, too. */
export function isBlankText(markup: string): boolean {
  return (
    !/<(?:img|table|hr|video|audio|iframe|svg)\b/i.test(markup) && !markup.replace(/<[^>]*>|&nbsp;|\s/g, '')
  )
}
