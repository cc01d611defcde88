/** Carries an edit over to a version of the note that the editor doesn't show yet, paragraph by paragraph. */
import { parseNoteXml } from '../stored-form'

/** Title and configuration. A note has each once, so an edit of them replaces the other version's. */
const HEAD_LENGTH = 2

function partsOf(xml: string) {
  const root = parseNoteXml(xml)
  const parts = [...root.childNodes].map((node) => {
    const holder = root.ownerDocument.createElement('div')
    holder.append(node)
    return holder.innerHTML
  })
  return { head: parts.slice(0, HEAD_LENGTH), blocks: parts.slice(HEAD_LENGTH) }
}

function commonStart(a: string[], b: string[]): number {
  const differing = a.findIndex((block, at) => block !== b[at])
  return differing < 0 ? a.length : differing
}

/** Where each of `blocks` stands in `other`, or -1. Equal blocks, such as empty lines, are paired in their order. */
function placesIn(other: string[], blocks: string[]): number[] {
  const places = Map.groupBy(other.keys(), (at) => other[at])
  return blocks.map((block) => places.get(block)?.shift() ?? -1)
}

/** `other` with the change from `before` to `after`. A block that both have changed is kept in both forms. */
export function mergeEdit(before: string, after: string, other: string): string {
  const [old, edited, target] = [partsOf(before), partsOf(after), partsOf(other)]
  const head = edited.head.map((part, at) => (part === old.head[at] ? target.head[at] : part))

  const start = commonStart(old.blocks, edited.blocks)
  const unchangedEnd = commonStart(old.blocks.slice(start).toReversed(), edited.blocks.slice(start).toReversed())
  const added = edited.blocks.slice(start, edited.blocks.length - unchangedEnd)
  const places = placesIn(target.blocks, old.blocks)
  const replaced = new Set(places.slice(start, places.length - unchangedEnd))
  const insertAt = places.slice(start).find((place) => place >= 0) ?? target.blocks.length
  const kept = target.blocks.map((block, at) => (replaced.has(at) ? '' : block))
  return [...head, ...kept.toSpliced(insertAt, 0, ...added)].join('')
}
