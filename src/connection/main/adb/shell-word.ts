/** Names and values go into a command line for the phone as one quoted word each: nothing in them can end the word. */
export function shellWord(value: string | number): string {
  if (typeof value === 'number') return String(value)
  // A NUL would cut the line off before the closing quote.
  return `'${value.replaceAll('\0', '').replaceAll("'", `'\\''`)}'`
}
