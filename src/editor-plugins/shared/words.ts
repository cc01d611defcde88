/** Counting and cutting text. A word is one visible 16-bit unit. */

export function countWords(text?: string | null): number {
  return text ? text.replace(/[\s\u200B|]/g, '').length : 0
}

/** Whether a cut at this index would leave half an emoji on either side. */
export const splitsPair = (text: string, index: number) => (text.codePointAt(index - 1) ?? 0) > 0xffff

/** The start of the text that holds `count` words, or with `rest` what follows it. */
export function truncateWords(text: string, count: number, rest = false): string {
  let end = 0
  for (let left = count; end < text.length && left > 0; end++) if (!/[\s|]/.test(text[end]!)) left--
  if (splitsPair(text, end)) end--
  return rest ? text.slice(end) : text.slice(0, end)
}
