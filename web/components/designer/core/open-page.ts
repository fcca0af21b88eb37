/** Pages of the client that designers open beside their own. */
const open = (address: string) => void window.open(address, '_blank', 'noopener')

/** Shows what is designed as it is stored. */
export function openPreview(route: string): void {
  const client = location.href.includes('zolva') ? '../zolva/go.htm' : '../'
  open(`${client}#${route}`)
}

export const openGlobalStyles = (): void => open('go.htm#/css')
