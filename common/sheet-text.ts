const month = '(?:jan|feb|mar|apr|may|jun|jul|aug|sep|oct|nov|dec)[a-z]*'
const shortDay = new RegExp(
  `^(?:\\d{1,4}[-/]\\d{1,2}|\\d{1,2}([-/])\\d{1,2}\\1\\d{1,2}|${month}[- /]?\\d{1,4}|\\d{1,2}[- /]?${month})$`,
  'i',
)

/**
 * What sheets would take for something else: "0012" and "+49" for 12 and 49, "3-5", "2026-10", "01-02-03" and "SEP-12" for
 * a day, and "=A" or "-A" for a formula.
 */
const isMisread = (text: string) =>
  /^\d[\d.e]*$/i.test(text) || shortDay.test(text) || /^(?:[=+@]|-(?!\d+(?:\.\d+)?$)|-0\d)/.test(text)

/** The attribute of a copied cell by which sheets leave its text as it is. */
export const asSheetText = (text: string): string =>
  isMisread(text) ? ` style="mso-number-format:'\\@'"` : ''
