/** Makes the tree of notebooks from their flat list. A notebook whose parent isn't in the list starts a tree too. */
import type { NoteBook } from '../common/records'
import { guidsOf } from '../list-helpers'

export interface NoteBookNode extends NoteBook {
  children: NoteBookNode[]
}

type ParentId = NoteBook['parentGuid']

const ROOT_ID = '-1'

export const displayName = ({ name, nameNew }: NoteBook) => (nameNew?.trim() ? nameNew : (name ?? ''))

export function findRootNodes(notebooks: NoteBook[]): NoteBook[] {
  const known = new Set(guidsOf(notebooks))
  return notebooks.filter(({ parentGuid }) => !parentGuid || parentGuid === ROOT_ID || !known.has(String(parentGuid)))
}

/** @public */
export const findRootParentIds = (notebooks: NoteBook[]): ParentId[] => [
  ...new Set(findRootNodes(notebooks).map(({ parentGuid }) => parentGuid)),
]

/** The nodes are copies, and the `count` of each takes in its whole subtree. @public */
export function buildTree(notebooks: NoteBook[], parentIds: ParentId[]): NoteBookNode[] {
  const byParent = Map.groupBy(notebooks, ({ parentGuid }) => parentGuid)
  const nodesUnder = (parentId: ParentId): NoteBookNode[] =>
    (byParent.get(parentId) ?? []).map((notebook) => {
      const node = { ...notebook, children: nodesUnder(notebook.guid) }
      for (const child of node.children) node.count = (node.count ?? 0) + (child.count ?? 0)
      return node
    })
  return parentIds.flatMap(nodesUnder)
}

export const forestOf = (notebooks: NoteBook[]) => buildTree(notebooks, findRootParentIds(notebooks))

/** Sorts every level in place: the higher `sort` first, then the newer. */
export function sortNoteBooks(tree: NoteBookNode[]): NoteBookNode[] {
  // A missing `sort` makes the difference NaN, and the time decides.
  tree.sort((a, b) => (b.sort ?? NaN) - (a.sort ?? NaN) || (b.createTime ?? 0) - (a.createTime ?? 0))
  for (const { children } of tree) sortNoteBooks(children)
  return tree
}

/** Every node, each before its children. */
export const flatten = (nodes: NoteBookNode[]): NoteBookNode[] =>
  nodes.flatMap((node) => [node, ...flatten(node.children)])

export const isIntergetStr = (text: string) => Number.isInteger(Number(text))
