/** Carries an edit over to a version of the note that it didn't start from, block by block. */
import { commonBlocks } from './common-blocks'
import { parseNoteXml } from './parse-xml'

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

/** `other` with the change from `before` to `after`. A block that both have changed is kept in both forms. */
export function mergeEdit(before: string, after: string, other: string): string {
  const [old, edited, target] = [partsOf(before), partsOf(after), partsOf(other)]
  const merged = edited.head.map((part, at) => (part === old.head[at] ? target.head[at] : part))
  const [ours, theirs] = [changesOf(old.blocks, edited.blocks), changesOf(old.blocks, target.blocks)]
  for (let at = 0; at <= old.blocks.length; at++) {
    merged.push(...union(theirs.inserted.get(at), ours.inserted.get(at)))
    merged.push(...union(theirs.replacing.get(at), ours.replacing.get(at)))
    if (ours.kept.has(at) && theirs.kept.has(at)) merged.push(old.blocks[at])
  }
  return merged.join('')
}

const union = (a: string[] = [], b: string[] = []) => [...a, ...b.filter((block) => !a.includes(block))]

function partsOf(xml: string) {
  const root = parseNoteXml(xml)
  const parts = [...root.childNodes].map((node) => {
    const holder = root.ownerDocument.createElement('div')
    holder.append(node)
    return holder.innerHTML
  })
  // The editor drops the line breaks that other programs write between blocks.
  return { head: parts.slice(0, HEAD_LENGTH), blocks: parts.slice(HEAD_LENGTH).filter((part) => part.trim()) }
}

function changesOf(old: string[], blocks: string[]): Changes {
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
