/** Carries an edit over to a version of the note that it didn't start from, block by block. */
import { commonBlocks } from './common-blocks'
import { parseNoteXml, writeNoteXml } from './parse-xml'

/** Title and configuration. A note has each once, so an edit of them replaces the other version's. */
const HEAD_LENGTH = 2

/** What one version has made of the old blocks. Both maps go by the index of an old block. */
interface Changes {
  kept: Set<number>
  /** New blocks in front of this one. */
  inserted: Map<number, string[]>
  /** New blocks in the place of a run of old ones that begins here. */
  replacing: Map<number, string[]>
}

/** One text as it was stored, and as the editor wrote it before any edit. */
export interface LoadedXml {
  stored: string
  written: string
}

/** `other` with the change from `before` to `after`. */
export function mergeEdit(before: string, after: string, other: string, loaded?: LoadedXml): string {
  const forms = loaded && writtenForms(loaded)
  const [old, edited, target] = [partsOf(before, forms), partsOf(after), partsOf(other, forms)]
  const head = edited.head.map((part, at) => (part === old.head[at] ? target.head[at] : part))
  const merged = mergeChanges(old.blocks, changesOf(old.blocks, edited.blocks), changesOf(old.blocks, target.blocks))
  return [...head, ...merged].join('')
}

/** A block that both have changed is kept in both forms. */
export function mergeChanges(old: string[], ours: Changes, theirs: Changes): string[] {
  const merged: string[] = []
  for (let at = 0; at <= old.length; at++) {
    merged.push(...union(theirs.inserted.get(at), ours.inserted.get(at)))
    merged.push(...union(theirs.replacing.get(at), ours.replacing.get(at)))
    if (ours.kept.has(at) && theirs.kept.has(at)) merged.push(old[at]!)
  }
  return merged
}

/** Whether `other` has all that the edit from `before` to `after` has put into the text, and nothing that it took out. */
export function includesEdit(before: string, after: string, other: string): boolean {
  const [old, edited, target] = [before, after, other].map((xml) => partsOf(xml).blocks) as [
    string[],
    string[],
    string[],
  ]
  const added = edited.filter((block) => !old.includes(block))
  const removed = old.filter((block) => !edited.includes(block))
  const isMade = added.every((block) => target.includes(block)) && !removed.some((block) => target.includes(block))
  return isMade && added.length + removed.length > 0
}

const union = (a: string[] = [], b: string[] = []) => [...a, ...b.filter((block) => !a.includes(block))]

/** The editor rewrites other programs' markup, `<b>` as `<strong>` for one. That must not count as an edit. */
function writtenForms({ stored, written }: LoadedXml): Map<string, string> {
  const [from, to] = [partsOf(stored), partsOf(written)]
  const pairs = commonBlocks(from.blocks.map(identityOf), to.blocks.map(identityOf))
  return new Map([
    ...from.head.map((part, at) => [part, to.head[at]!] as const),
    ...pairs.map(([a, b]) => [from.blocks[a]!, to.blocks[b]!] as const),
  ])
}

/** What rewriting leaves of a block: its text, or without one its kind and file. */
function identityOf(block: string): string {
  const { textContent, firstElementChild: element } = parseNoteXml(block)
  return textContent.replace(/\s/g, '') || `${element?.tagName} ${element?.getAttribute('filename')}`
}

function partsOf(xml: string, forms?: Map<string, string>) {
  const root = parseNoteXml(xml)
  const parts = [...root.childNodes].map((node) => {
    const holder = root.ownerDocument.createElement('div')
    holder.append(node)
    const xml = writeNoteXml(holder)
    return forms?.get(xml) ?? xml
  })
  // The editor drops the line breaks that other programs write between blocks.
  return { head: parts.slice(0, HEAD_LENGTH), blocks: parts.slice(HEAD_LENGTH).filter((part) => part.trim()) }
}

export function changesOf(old: string[], blocks: string[]): Changes {
  const changes: Changes = { kept: new Set(), inserted: new Map(), replacing: new Map() }
  let [oldStart, start] = [0, 0]
  for (const [oldAt, at] of [...commonBlocks(old, blocks), [old.length, blocks.length] as const]) {
    changes[oldAt === oldStart ? 'inserted' : 'replacing'].set(oldStart, blocks.slice(start, at))
    if (oldAt < old.length) changes.kept.add(oldAt)
    oldStart = oldAt + 1
    start = at + 1
  }
  return changes
}
