/** What both the main process and the pages go by when they deal with the maker's own phones. */

/** Compared letter by letter, case included. */
const BRANDS = ['kzt', 'quor', 'Pexo', 'pexo']

export const is_quor = (brand: string | undefined) => BRANDS.includes(brand ?? '')

/** This computer's name as phones show it: "DESKTOP-ABCDEFG" becomes "DES****EFG", and up to 6 characters stay. */
export const maskPcName = (name: string) => (name.length > 6 ? `${name.slice(0, 3)}****${name.slice(-3)}` : name)
