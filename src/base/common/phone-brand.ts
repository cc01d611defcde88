/** Rules about the maker's own phones that the main process and the pages share. */

/** Compared exactly, case included. */
const BRANDS = ['kzt', 'quor', 'Pexo', 'pexo']

export const is_quor = (brand: string | undefined) => BRANDS.includes(brand ?? '')

/** This computer's name as phones show it: "DESKTOP-ABCDEFG" becomes "DES****EFG", and up to 6 characters stay. */
export const maskHostName = (name: string) => (name.length > 6 ? `${name.slice(0, 3)}****${name.slice(-3)}` : name)
