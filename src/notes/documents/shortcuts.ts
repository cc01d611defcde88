/** `docShortcuts`: the keys of the documents list. They only send events; the screen and the facade do the work. */
import { isWeb } from '@/base/common/build'
import { eventBus } from '@/base/event-bus'
import { useCommonStore } from '@/state/common-store'
import { useNoteStore } from '../store/note-store'
import { ONLY_SINGLE_SELECT_ACTIONS } from './constants'
import { event, type Replay } from './events'
import { docHistory } from './history'

/** A replayed operation hasn't ended yet. */
let isBusy = false
let isDialogOpen = false
let stops: (() => void)[] = []

function onKey(press: KeyboardEvent) {
  if (useCommonStore().displayDialogName || isDialogOpen) return
  const key = press.key.toLowerCase()
  if (key === 'f2') return actOnSelection('rename')
  if (key === 'delete') return actOnSelection(press.shiftKey ? 'phy_deleted' : 'deleted')
  if (!press.ctrlKey && !press.metaKey) return
  if (key === 'a') eventBus.emit(event.select_all, press)
  else if (key === 'c' && !isWeb) {
    press.preventDefault()
    actOnSelection('copy')
  } else if (key === 'z' || key === 'y') {
    press.preventDefault()
    replay(key === 'z' ? 'undo' : 'redo')
  }
}

function actOnSelection(action: 'rename' | 'deleted' | 'phy_deleted' | 'copy') {
  const { docList, docSelectGuidList: selected } = useNoteStore()
  if (selected.length > 1 && ONLY_SINGLE_SELECT_ACTIONS.includes(action)) return
  const rows = docList.filter(({ guid }) => selected.includes(guid))
  if (!rows[0]) return
  if (action === 'rename') eventBus.emit(event.rename, rows[0])
  else eventBus.emit(event[action], rows)
}

function replay(from: Replay) {
  const entry = isBusy ? undefined : docHistory[from].pop()
  if (!entry) return
  isBusy = true
  // The compiler can't see that each action comes with its own kind of data.
  eventBus.emit(event[entry.action], { ...entry.data, from } as never)
}

function stopListening() {
  for (const stop of stops) stop()
  stops = []
  removeEventListener('keydown', onKey)
}

export const docShortcuts = {
  register() {
    stopListening()
    // The end of a replay or of a dialog may have passed unheard.
    isBusy = isDialogOpen = false
    addEventListener('keydown', onKey)
    stops = [
      eventBus.on([event.rename_end, event.delete_end, event.recover_end], () => (isBusy = false)),
      eventBus.on(event.dialog_state_change, (isOpen) => (isDialogOpen = isOpen)),
    ]
  },

  unRegister() {
    docHistory.clear()
    stopListening()
  },
}
