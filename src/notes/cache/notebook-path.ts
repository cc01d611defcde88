/** The way from the root down to a notebook. */
import type { NoteBook } from '../common/records'
import { byGuid } from '../list-helpers'
import { localData } from './local-data'
import { displayName } from './notebook-tree'

/** Copies, root first, with the display name as `nameNew`. Empty for an unknown guid. @public */
export function getFullPathNode(guid: string, notebooks = localData.noteBooks): NoteBook[] {
  const known = byGuid(notebooks)
  const chain: NoteBook[] = []
  for (let notebook = known.get(guid); notebook; notebook = known.get(notebook.parentGuid ?? '')) {
    const { parentGuid } = notebook
    if (chain.some((visited) => visited.guid === parentGuid)) throw new Error('节点存在环')
    chain.unshift({ ...notebook, nameNew: displayName(notebook) })
  }
  return chain
}

export const getFullPath = (guid: string) => getFullPathNode(guid).map(displayName)
