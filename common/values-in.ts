/** The values of a field that holds several, joined by commas. The comma in "Acme, Inc." belongs to the name. */
export const valuesIn = (text: string): string[] => text.split(/,(?! )/)
