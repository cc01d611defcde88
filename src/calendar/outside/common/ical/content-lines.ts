/** The lines of iCalendar text (RFC 5545, 3.1): `NAME;PARAMETER=value:value`, folded when long. */

export interface ContentLine {
  name: string
  /**
   * Values have lost their quotes. When a name is repeated, the last one counts.
   */
  parameters: Record<string, string | undefined>
  value: string
}

/** A quoted parameter value may hold ":" and ";". */
const HEAD = /^(?:[^:"]|"[^"]*")*(?=:)/
const HEAD_PARTS = /(?:[^;"]|"[^"]*")+/g

/**
 * Folds are undone before splitting, or the rest of a long value would look like a line of its
 * own. Lines without a colon outside quotes are skipped.
 */
export function* contentLines(text: string): Generator<ContentLine> {
  for (const line of text.replace(/(?:\r\n|\n|\r)[ \t]/g, '').split(/\r\n|\n|\r/)) {
    const head = HEAD.exec(line)?.[0]
    if (!head) continue
    const [name = '', ...parameters] = head.match(HEAD_PARTS) ?? []
    const pairs = parameters.map((parameter) => parameter.replaceAll('"', '').split('='))
    yield { name, parameters: Object.fromEntries(pairs), value: line.slice(head.length + 1) }
  }
}

/**
 * Line breaks come second, or the backslash of their "\n" would be doubled.
 */
export const escapeText = (text?: string | null) =>
  (text ?? '').replace(/[\\;,]/g, '\\$&').replace(/\r\n|\n|\r/g, '\\n')

/**
 * One pass, so an escaped backslash before an "n" doesn't become a line break.
 */
export const unescapeText = (text: string) =>
  text.replace(/\\([\\;,nN])/g, (_, escaped: string) => (/n/i.test(escaped) ? '\n' : escaped))

export const quoteParameter = (value: string) => (/[:;,]/.test(value) ? `"${value}"` : value)
