/** The product's names as users see them. */
export const productName = 'orvane'
export const documentTitle = 'Ror Izor'
