/** The product's names as users see them. */
export const productName = 'orvane'
export const documentTitle = 'Ror Izor'
export const noMenuAddress = 'Vessa版必须指定菜单地址'
