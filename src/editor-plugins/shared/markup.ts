/** From HTML text to nodes and back, both the browser's nodes and those of the engine's parser. */
import hugerte, { type AstNode, type Editor } from 'hugerte'

const ENTITIES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' }

/** For text and for attribute values in double quotes. */
export const escapeHtml = (text: string) => text.replace(/[&<>"]/g, (character) => ENTITIES[character]!)

/**
 * For texts that are shown and not saved: in the user's language, when the host has given the engine its texts. The
 * values take the places of {0}, {1} and so on.
 */
export const translate = (text: string, ...values: (string | number)[]) =>
  hugerte.util.I18n.translate([text, ...values])

/** Each with a blank before it. One without a value is left out. */
export function attributesHtml(attributes: Record<string, string | number | undefined>): string {
  return Object.entries(attributes)
    .map(([name, value]) => (value === undefined ? '' : ` ${name}="${escapeHtml(String(value))}"`))
    .join('')
}

export { parseInert, parseNoteXml, writeNoteXml } from '@/notes/text/parse-xml'

export function parseHtmlFragment(html: string): ChildNode[] {
  return [...new DOMParser().parseFromString(html, 'text/html').body.childNodes]
}

/** One for all nodes: the engine builds a whole schema for each serializer. */
let serializer: ReturnType<typeof hugerte.html.Serializer> | undefined

/** Writes a node of the engine's parser as it is, without any plug-in's rules. */
export function serializeNode(node: AstNode): string {
  serializer ??= hugerte.html.Serializer({ validate: false, entity_encoding: 'named', entities: '160,nbsp' })
  return serializer.serialize(node)
}

/** The inner HTML of a node of the engine's parser. Text comes escaped. */
export function serializeChildren(node: AstNode | null | undefined): string {
  return (
    node
      ?.children()
      .map((child) => (child.type === Node.TEXT_NODE && !child.raw ? escapeText(child) : serializeNode(child)))
      .join('') ?? ''
  )
}

const escapeText = (node: AstNode) => hugerte.html.Entities.encodeRaw(node.value ?? '').replaceAll('\u00A0', '&nbsp;')

export function textNode(text: string): AstNode {
  const node = new hugerte.html.Node('#text', Node.TEXT_NODE)
  node.value = text
  return node
}

/** Markup that is written out letter for letter. */
export function rawNode(html: string): AstNode {
  return Object.assign(textNode(html), { raw: true })
}

/** An attribute without a value is left out. Children given as a string are markup. */
export function createNode(
  name: string,
  attributes: Record<string, string | null | undefined> = {},
  children: string | AstNode[] = [],
): AstNode {
  const node = new hugerte.html.Node(name, Node.ELEMENT_NODE)
  for (const [attribute, value] of Object.entries(attributes)) if (value != null) node.attr(attribute, value)
  for (const child of typeof children === 'string' ? [rawNode(children)] : children) node.append(child)
  return node
}

/** All nodes below one, in document order. */
export function descendants(node: AstNode, found: AstNode[] = []): AstNode[] {
  for (let child = node.firstChild; child; child = child.next) {
    found.push(child)
    descendants(child, found)
  }
  return found
}

export function nodeText(node: AstNode): string {
  return [node, ...descendants(node)].map((each) => (each.type === Node.TEXT_NODE ? each.value : '')).join('')
}

/** Turns the first text block of the markup into a span. */
export function textBlockToSpan(editor: Editor, html: string): string {
  const names = Object.keys(editor.schema.getTextBlockElements()).join('|')
  return html
    .replace(new RegExp(`<(?:${names})(?=[\\s>])`, 'i'), '<span')
    .replace(new RegExp(`</(?:${names})>`, 'i'), '</span>')
}
