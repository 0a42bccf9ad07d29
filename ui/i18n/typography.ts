/** French sets a space before these signs, where a line must not break. */
export const withFixedSpaces = (text: string): string => text.replace(/ (?=[:;?!»])|(?<=«) /g, '\u00a0')
