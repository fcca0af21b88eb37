import { mailMarkup } from '@/kit/markup'
import { baseUrl } from '@/lib/server'

const look = `
  :root { color-scheme: light; background: #fff; }
  body { margin: 0; padding: 12px; overflow-wrap: anywhere; color: #222b38;
    font: 14px/1.6 system-ui, sans-serif; }
  img { max-width: 100%; height: auto; }
  img[src^="http"] { background: #f0f3f7; }
  pre { white-space: pre-wrap; }
  blockquote { margin: 0 0 0 8px; padding-left: 12px; border-left: 3px solid #d4dae3; }`

export interface MailBody {
  markup: string
  /** Nothing is to be seen, as in many invitations. */
  isEmpty: boolean
  /** Servers that its pictures lie on; never this one, which knows the reader. */
  pictureServers: string[]
}

export function readBody(html: string): MailBody {
  const markup = mailMarkup(html)
  // Cookies know no ports.
  const own = [location.hostname, new URL(baseUrl(), location.href).hostname]
  // A page that is never shown loads nothing.
  const { images, body } = new DOMParser().parseFromString(markup, 'text/html')
  const servers = Array.from(images, ({ src }) => new URL(src, location.href))
    // The policy has words and signs that a host's name may hold too.
    .filter(({ origin, hostname }) => /^https?:\/\/[\w.:-]+$/.test(origin) && !own.includes(hostname))
  body.querySelectorAll('style').forEach((sheet) => {
    sheet.remove()
  })
  const isEmpty = !images.length && !body.textContent.trim()
  return { markup, isEmpty, pictureServers: [...new Set(servers.map(({ origin }) => origin))] }
}

/**
 * The page of a mail's own frame. Its policy stops every request, whatever the markup and its styles ask for, but for
 * pictures from the servers that the reader agreed to.
 */
export function bodyPage(markup: string, pictureServers: readonly string[]): string {
  const policy = `default-src 'none'; style-src 'unsafe-inline'; img-src ${['data:', ...pictureServers].join(' ')}`
  return `<!doctype html><meta charset="utf-8">
    <meta http-equiv="Content-Security-Policy" content="${policy}">
    <meta http-equiv="x-dns-prefetch-control" content="off">
    <meta name="referrer" content="no-referrer">
    <style>${look}</style><body>${markup}`
}
