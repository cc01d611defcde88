/** Moves the selected items deeper, higher, or out of their lists. */
import type { Editor } from 'hugerte'
import { matches } from '../shared/dom'
import { fire } from '../shared/events'
import { alignEntries, buildListFromEntries, entryToBlocks, readListEntries, type ListEntry } from './list-entries'
import { NESTED_LIST, selectedItemsOf, selectedRootListsOf } from './list-nodes'
import { keepingSelection } from './range-markers'

/**
 * Changes the depth of items by reading each list into flat entries and building it anew, not by
 * moving items within the tree. The selected root lists and items are gathered first, and
 * selection markers are placed before anything is rebuilt. The selected entries then get their new
 * depth, are cut into runs inside and outside a list, and become lists or plain blocks that
 * replace the old list. Each new element is announced as a ListMutation.
 */
declare module '../shared/events' {
  interface NoteEvents {
    ListMutation: { action: string; element?: Element }
  }
}

export enum IndentAction {
  Indent = 'Indent',
  Outdent = 'Outdent',
  Flatten = 'Flatten',
}

const NEW_DEPTH = {
  [IndentAction.Indent]: (depth: number) => depth + 1,
  [IndentAction.Outdent]: (depth: number) => depth - 1,
  [IndentAction.Flatten]: () => 0,
}

/** Returns whether the selection touched a list. */
export function reindentSelection(editor: Editor, action: IndentAction): boolean {
  const lists = selectedRootListsOf(editor)
  if (!lists.length) return false
  // An item that only holds a nested list gets no entry, so isSelected is never asked about it. As
  // the first or last item here it would keep the range from opening or closing.
  const items = selectedItemsOf(editor).filter((item) => !matches(item.firstChild, NESTED_LIST))
  keepingSelection(editor, () => reindentLists(editor, lists, action, items))
  editor.nodeChanged()
  return true
}

function reindentLists(editor: Editor, lists: Element[], action: IndentAction, selectedItems: Element[]) {
  // One flag for all lists: the selection may run from one into the next.
  let isInRange = false
  function isSelected(item: Element) {
    const answer = isInRange || item === selectedItems[0]
    // The answers depend on being asked in document order. With B and C selected among A to D, B
    // opens the range, C still answers true but closes it, and D is out again.
    isInRange = answer && item !== selectedItems.at(-1)
    return answer
  }

  for (const list of lists) {
    const entries = readListEntries(list, isSelected)
    for (const entry of entries)
      if (entry.isSelected) Object.assign(entry, { depth: NEW_DEPTH[action](entry.depth), dirty: true })
    const elements = runsOf(entries).flatMap((run) => {
      alignEntries(run)
      return run[0]!.depth > 0
        ? [buildListFromEntries(editor, run)]
        : run.flatMap((entry) => entryToBlocks(editor, entry))
    })
    // Listeners get the element before it is in the document. Flatten is reported as OutdentList
    // too.
    for (const element of elements) {
      fire(editor, 'ListMutation', { action: action === IndentAction.Indent ? 'IndentList' : 'OutdentList', element })
    }
    list.replaceWith(...elements)
  }
}

/** Cuts the entries where they enter or leave a list. */
function runsOf(entries: ListEntry[]): ListEntry[][] {
  const runs: ListEntry[][] = []
  entries.forEach((entry, index) => {
    // Depths 1, 2, 0, 0, 1 give the runs [1, 2], [0, 0] and [1], so the first entry of a run
    // speaks for all of it.
    if (index && entries[index - 1]!.depth > 0 === entry.depth > 0) runs.at(-1)!.push(entry)
    else runs.push([entry])
  })
  return runs
}
