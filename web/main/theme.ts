import { bMobile } from '../lib/environment'
import { setBodyClass } from '../lib/page'
import { store } from '../lib/store'

/** Themes with a style sheet of their own; every other one wears that of "blue1". */
const sheets: Record<string, string> = { dark: 'index-dark', blue: 'index-blue' }

/** Dresses the page in the stored theme, "blue" at the first start. */
export function applyTheme(): void {
  let theme = store.get('zolva_theme')
  if (!theme) store.set('zolva_theme', (theme = 'blue'))
  setBodyClass(theme)
  // Asked after the theme is on, because the answer makes the browser work out all styles.
  if (bMobile()) document.body.classList.add('zolvamobile', 'mobile')
  // The entry page darkens an empty page; from here on the theme says what is dark.
  document.documentElement.style.colorScheme = ''
}

/** Adds the sheets that the first paint can do without: the theme's, the icons', and the deployment's own. */
export function loadStyleSheets(): void {
  const themeSheet = sheets[store.get('zolva_theme')] ?? 'index-blue1'
  document.head.prepend(styleSheet(themeSheet))
  document.head.append(...['iconfont/iconfont', 'userdef', 'loginform'].map(styleSheet))
}

function styleSheet(name: string): HTMLLinkElement {
  const link = document.createElement('link')
  link.rel = 'stylesheet'
  link.href = `css/${name}.css`
  return link
}
