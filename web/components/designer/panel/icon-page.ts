/** The icons of the platform with the names that designs use. */
export function openIconPage(): void {
  window.open('iconfont/iconset.htm', '_blank', 'noopener')
}
