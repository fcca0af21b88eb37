/*
 * Draws a section for each icon set, with a button for each icon that hands its classes to the
 * embedding page. The search hides buttons that don't match instead of drawing the list anew.
 */
import '@/kit/theme/index.css'
import './iconset.css'
import { iconSets, type Icon } from '@/kit/icons/sets'
import { choose } from './choose'

document.body.className = localStorage.getItem('zolva_theme') || 'blue'

const groups = iconSets.map(({ title, icons }) => {
  const section = document.createElement('section')
  const heading = document.createElement('h2')
  heading.textContent = title
  const list = document.createElement('div')
  list.className = 'icons'
  list.append(...icons.map(drawIcon))
  section.append(heading, list)
  return section
})
document.querySelector('main')?.append(...groups)

function drawIcon({ className, title }: Icon): HTMLElement {
  const item = document.createElement('button')
  const glyph = document.createElement('i')
  glyph.className = `icon iconfont ${className}`
  const name = document.createElement('span')
  name.textContent = title
  const code = document.createElement('code')
  code.textContent = `.${className}`
  item.append(glyph, name, code)
  // Where the page is not embedded, window.parent is the window itself.
  item.addEventListener('click', () => choose(glyph, window.parent))
  return item
}

const search = document.querySelector('input')
search?.addEventListener('input', () => {
  const wanted = search.value.trim().toLowerCase()
  for (const section of groups) {
    const items = [...section.querySelectorAll('button')]
    // The text holds the title and the class, so either finds the icon; an empty search is part of
    // any text and shows them all again.
    for (const item of items) item.hidden = !item.textContent.toLowerCase().includes(wanted)
    section.hidden = items.every((item) => item.hidden)
  }
})
