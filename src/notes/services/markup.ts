/** Writes note markup from strings that may hold any character. */
import { escapeMarkup } from '@/base/common/escape-markup'

/** The attribute values are escaped here; `inner` is markup already. */
export function element(tag: string, attributes: Record<string, string | number> = {}, inner = ''): string {
  const quoted = (value: string | number) => `"${escapeMarkup(String(value)).replaceAll('"', '&quot;')}"`
  const written = Object.entries(attributes).map(([name, value]) => ` ${name}=${quoted(value)}`)
  return `<${tag}${written.join('')}>${inner}</${tag}>`
}
