import { bMobile } from '@/lib/environment'
import { setBodyClass } from '@/lib/page'
import { store } from '@/lib/store'

/** Themes with a style sheet of their own; every other one wears that of "blue1". */
const sheets: Record<string, string> = { dark: 'index-dark', blue: 'index-blue' }

/** Pages in the tabs of a main frame dress as it does; a configured one keeps its theme to itself. */
function frameTheme(): string | undefined {
  try {
    return window.top?.framehost?.theme
  } catch {
    // A page of another origin stands around this one.
    return undefined
  }
}

// The frame stores the theme that its user picks, and the pages in its tabs hear of it.
addEventListener('storage', ({ key }) => {
  if (key?.startsWith('zolva_theme') && frameTheme()) applyTheme()
})

/** Dresses the page in the frame's theme or the stored one, "blue" at the first start. */
export function applyTheme(): void {
  if (!store.get('zolva_theme')) store.set('zolva_theme', 'blue')
  setBodyClass(frameTheme() || store.get('zolva_theme'))
  // Asked after the theme is on, because the answer makes the browser work out all styles.
  if (bMobile()) document.body.classList.add('zolvamobile', 'mobile')
  // The entry page darkens an empty page; from here on the theme says what is dark.
  document.documentElement.style.colorScheme = ''
}

/** Adds the sheets that the first paint can do without: the theme's, the icons', and the deployment's own. */
export function loadStyleSheets(): void {
  const themeSheet = sheets[store.get('zolva_theme')] ?? 'index-blue1'
  document.head.prepend(styleSheet(themeSheet))
  loadCommonSheets()
}

let hasCommonSheets = false

/** Those that are the same in every theme. */
export function loadCommonSheets(): void {
  if (!hasCommonSheets)
    document.head.append(...['iconfont/iconfont', 'userdef', 'loginform'].map((name) => styleSheet(name)))
  hasCommonSheets = true
}

/** A lost one is asked for again. The pauses grow, because a deployment may lack it. */
function styleSheet(name: string, pause = 1000): HTMLLinkElement {
  const link = document.createElement('link')
  link.rel = 'stylesheet'
  link.href = `css/${name}.css`
  const askAgain = () => link.replaceWith(styleSheet(name, pause * 2))
  link.onerror = () => setTimeout(askAgain, Math.min(pause, 3_600_000))
  return link
}
