/** Walks the notebook tree, and finds the `sort` number that puts a notebook in its place among its siblings. */
import DecimalBase from 'decimal.js'
import { flatten, type NoteBookNode } from '../cache/notebook-tree'
import type { NoteBook } from '../common/records'
import { byGuid } from '../list-helpers'
import { useNoteStore } from '../store/note-store'
import { updateNoteBookService } from './notebooks'

const Decimal = DecimalBase.clone({ precision: 64 })
const MAX_DECIMALS = 16
const MAX_SORT = 1e20

/** @public */
export function depthTraverseNoteBook(
  visit: (node: NoteBookNode, siblings: NoteBookNode[]) => unknown,
  nodes = useNoteStore().noteBookTree,
) {
  for (const node of nodes) {
    visit(node, nodes)
    depthTraverseNoteBook(visit, node.children)
  }
}

/** Level by level, until the visitor returns false. */
export function breadthTraverseNoteBook(visit: (node: NoteBookNode) => unknown) {
  const queue = [...useNoteStore().noteBookTree]
  for (const node of queue) {
    if (visit(node) === false) return
    queue.push(...node.children)
  }
}

/** Renumbers the notebook and its siblings with whole numbers, in their present order. @public */
export async function resortNoteBook(guid: string): Promise<NoteBook[]> {
  let siblings: NoteBookNode[] = []
  depthTraverseNoteBook((node, list) => node.guid === guid && (siblings = list))
  if (!siblings.length) return Promise.reject()
  const updateTime = Date.now()
  const changes = siblings.map((node, at) => ({ guid: node.guid, sort: siblings.length - at, updateTime }))
  await updateNoteBookService(changes)
  return changes
}

/** For the place between two notebooks; without either, the place at the top. Renumbers the siblings when none is left. */
export async function generateSort(previous?: NoteBook, next?: NoteBook, parent?: NoteBook): Promise<number> {
  const tree = useNoteStore().noteBookTree
  const siblings = parent ? flatten(tree).find(({ guid }) => guid === parent.guid)?.children : tree
  const following = next ?? (previous ? undefined : siblings?.[0])
  const neighbour = previous ?? following
  if (!neighbour) return 1

  const sort = sortBetween(previous, following)
  if (hasRoom(sort, previous, following)) return sort.toNumber()
  const renumbered = byGuid(await resortNoteBook(neighbour.guid))
  const now = (notebook?: NoteBook) => notebook && (renumbered.get(notebook.guid) ?? notebook)
  return sortBetween(now(previous), now(following)).toNumber()
}

function sortBetween(previous?: NoteBook, next?: NoteBook) {
  const lower = new Decimal(next?.sort ?? 0)
  return previous ? lower.plus(previous.sort ?? 0).div(2) : lower.plus(1)
}

function hasRoom(sort: DecimalBase, previous?: NoteBook, next?: NoteBook): boolean {
  // As a plain number, the mean of two close neighbours may round to one of them.
  const isTaken = (notebook?: NoteBook) => notebook && (!notebook.sort || notebook.sort === sort.toNumber())
  if (isTaken(previous) || isTaken(next)) return false
  return previous ? sort.decimalPlaces() <= MAX_DECIMALS : next!.sort! <= MAX_SORT
}
