/** The files by which a Linux desktop knows programs. */

/** `more` holds further lines for the entry. */
export function desktopEntry(name: string, command: string[], ...more: string[]): string {
  const lines = ['[Desktop Entry]', 'Type=Application', `Name=${name}`, `Exec=${command.map(quote).join(' ')}`, ...more]
  return `${lines.join('\n')}\n`
}

/** Plain words stay as they are: some desktops start no quoted program. */
const quote = (word: string) =>
  /^[\w./+:@=-]+$/.test(word) ? word : `"${word.replace(/["\\`$]/g, (char) => `\\${char}`)}"`
