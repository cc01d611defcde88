/** A list as flat entries with a depth each, and back. Indenting is then only a change of numbers. */
import type { Editor } from 'hugerte'
import { BOOKMARK, isElement, matches, rename } from '../shared/dom'
import { NESTED_LIST, placeholderBreak } from './list-nodes'

type Attributes = Record<string, string>

export interface ListEntry {
  /** The items of a top-level list are at 1; at 0 an item leaves the list. */
  depth: number
  /** Whether this operation has changed the depth. */
  dirty: boolean
  isSelected: boolean
  content: Node[]
  itemAttributes: Attributes
  listAttributes: Attributes
  listType: string
}

const attributesOf = (element: Element) =>
  Object.fromEntries([...element.attributes].map(({ name, value }) => [name, value]))

function setAttributes(element: Element, attributes: Attributes) {
  for (const [name, value] of Object.entries(attributes)) element.setAttribute(name, value)
}

const isBlank = (content: Node[]) => content.every((node) => !node.textContent?.trim() && !matches(node, ':not(br)'))

/** `isSelected` is asked once for each item with content of its own, in document order. */
export function readListEntries(list: Element, isSelected: (item: Element) => boolean, depth = 1): ListEntry[] {
  return [...list.children].flatMap((item) => {
    const readNested = (nested: Node) => readListEntries(nested as Element, isSelected, depth + 1)
    if (item.matches(NESTED_LIST)) return readNested(item)

    const content: Node[] = [...item.childNodes]
    const isHolder = matches(content[0], NESTED_LIST)
    const before = isHolder ? readNested(content.shift()!) : []
    const trailing = matches(content.at(-1), NESTED_LIST) ? content.pop() : undefined
    const own: ListEntry[] = []
    if (!isHolder || !isBlank(content)) {
      const attributes = { itemAttributes: attributesOf(item), listAttributes: attributesOf(list) }
      own.push({ depth, dirty: false, isSelected: isSelected(item), content, listType: list.localName, ...attributes })
    }
    return [...before, ...own, ...(trailing ? readNested(trailing) : [])]
  })
}

/** An entry that has moved takes on the kind of the list that it has moved into. */
export function alignEntries(entries: ListEntry[]) {
  entries.forEach((entry, index) => {
    const partnerAmong = (others: ListEntry[]) => {
      const found = others.find(({ depth, dirty }) => depth < entry.depth || (depth === entry.depth && !dirty))
      return found?.depth === entry.depth ? found : undefined
    }
    const partner = partnerAmong(entries.slice(0, index).toReversed()) ?? partnerAmong(entries.slice(index + 1))
    if (partner) Object.assign(entry, { listType: partner.listType, listAttributes: { ...partner.listAttributes } })
    else if (entry.dirty) delete entry.listAttributes.start
  })
}

export function buildListFromEntries(editor: Editor, entries: ListEntry[]): Element {
  /** The open list of each level. */
  const levels: Element[] = []
  for (const { depth, listType, listAttributes, itemAttributes, content } of entries) {
    levels.length = Math.min(levels.length, depth)
    while (levels.length < depth) {
      const list = editor.dom.create(listType)
      levels.at(-1)?.lastElementChild!.append(list)
      levels.push(list)
      // A level that is skipped gets an item without a marker to hold the next one.
      if (levels.length < depth) list.append(editor.dom.create('li', { style: 'list-style-type: none;' }))
    }
    if (levels[depth - 1]!.localName !== listType) levels[depth - 1] = rename(levels[depth - 1]!, listType)
    const item = levels[depth - 1]!.appendChild(editor.dom.create('li'))
    setAttributes(levels[depth - 1]!, listAttributes)
    setAttributes(item, itemAttributes)
    item.append(...content)
  }
  return levels[0]!
}

/** Of the item's attributes only its alignment stays. To-dos have none of their own. */
export function entryToBlocks(editor: Editor, { content, itemAttributes, listType }: ListEntry): Element[] {
  const blocks: Element[] = []
  let paragraph: Element | undefined
  const open = () => blocks[blocks.push(editor.dom.create('p')) - 1]!

  if (!content[0] || !editor.dom.isBlock(content[0])) {
    paragraph = open()
    const alignment = editor.dom.parseStyle(itemAttributes.style ?? '')['text-align']
    if (alignment && listType !== 'dl') editor.dom.setStyle(paragraph, 'text-align', alignment)
  }
  for (const node of content) {
    if (isElement(node) && editor.dom.isBlock(node as Node)) {
      blocks.push(node)
      paragraph = undefined
    } else (paragraph ??= open()).append(node)
  }
  if (content.every((node) => matches(node, BOOKMARK))) paragraph!.append(placeholderBreak(editor))
  return blocks
}
