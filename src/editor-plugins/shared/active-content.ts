/** What a note must never hold, wherever it comes from. */
import { findAll } from './dom'
import { parseInert } from './markup'

export const ACTIVE_ELEMENTS = ['iframe', 'button', 'form', 'object', 'audio', 'script', 'style', 'embed']

const ADDRESS_ATTRIBUTE = /^(?:src|href|xlink:href|link|action|formaction|data|to|from|values)$/i

export const isHandler = (attribute: string) => /^on/i.test(attribute)

export function isActiveAttribute(name: string, value: string): boolean {
  // Browsers skip blanks and control characters in the scheme of an address.
  const address = value.replace(/[^!-\uFFFF]/g, '')
  return isHandler(name) || (ADDRESS_ATTRIBUTE.test(name) && /^(?:\w+script:|data:text\/html)/i.test(address))
}

/** What runs by itself, or at a click. */
export function holdsScript(root: Element): boolean {
  const isActive = ({ name, value }: Attr) => name === 'srcdoc' || isActiveAttribute(name, value)
  return findAll(root, '*').some((element) => element.matches('script') || [...element.attributes].some(isActive))
}

/** For content that doesn't pass the engine's parser. */
export function removeActiveContent(root: Element) {
  for (const element of findAll(root, `${ACTIVE_ELEMENTS.join()}, template, noscript`)) element.remove()
  for (const element of findAll(root, '*')) {
    for (const { name, value } of [...element.attributes])
      if (isActiveAttribute(name, value)) element.removeAttribute(name)
  }
}

/** Content that is written back as it came, unless something in it would run. */
export function withoutScript(source: string): string {
  const asHtml = parseInert(source)
  if (!holdsScript(asHtml)) return source
  removeActiveContent(asHtml)
  return asHtml.innerHTML
}
