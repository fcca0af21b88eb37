/** What sheets would take for something else: "0012" for 12, "3-5" and "2026-10" for a day, and "=A" or "-A" for a formula. */
const isMisread = (text: string) =>
  /^\d[\d.e]*$|^\d{1,4}[-/]\d{1,2}$/i.test(text) || (/^[=+@-]/.test(text) && Number.isNaN(Number(text)))

/** The attribute of a copied cell by which sheets leave its text as it is. */
export const asSheetText = (text: string): string =>
  isMisread(text) ? ` style="mso-number-format:'\\@'"` : ''
