/** The notes' keys of the account's settings: what the controls show, and how their changes are saved. */
import { onScopeDispose, reactive, watch } from 'vue'
import { NOTE_DATA_ANALYTICS_SINGLE_EVENT as EVENT, NOTE_DATA_ANALYTICS_TRACE_EVENT } from '@/analytics/events/note'
import { errorText } from '@/base/common/error-text'
import { commonLog } from '@/base/common/log'
import type { AppInfo } from '@/data/common/app-info'
import { useCommonStore } from '@/state/common-store'
import { trace } from '@/ui-kit/trace'
import { delayed } from '../delayed'

const SAVE_AFTER_MS = 500

/** The rows' numbers in the usage reports. */
const BUTTONS = {
  recycleBin: 1,
  noteEncryFolderOn: 2,
  noteSortType: 3,
  noteWordTotalOn: 4,
  noteIncomplete: 5,
  fontSize: 6,
}

export function addPulsa(row: keyof typeof BUTTONS) {
  const { PC_SET_PAGE_NOTE_BTN_CLICK, WEB_SET_PAGE_NOTE_BTN_CLICK } = NOTE_DATA_ANALYTICS_TRACE_EVENT
  trace(PC_SET_PAGE_NOTE_BTN_CLICK, WEB_SET_PAGE_NOTE_BTN_CLICK, { btn_name: BUTTONS[row] })
}

/** Never rejects. Afterwards the store holds what is really stored. */
export function saveNoteSettings(changes: AppInfo): Promise<void> {
  return useCommonStore()
    .changeSettings(changes)
    .catch((error: unknown) => commonLog(`The note settings could not be saved: ${errorText(error)}`, 'error'))
}

function storedControls() {
  const { noteSortType, noteEncryFolderOn, noteWordTotalOn, noteIncomplete } = useCommonStore().appInfo
  return {
    noteSortType: Number(noteSortType) === 1 ? '1' : '0',
    noteEncryFolderOn: String(String(noteEncryFolderOn) === 'true'),
    noteWordTotalOn: Number(noteWordTotalOn) === 1,
    // The database may give a saved false back as "0".
    noteIncomplete: Boolean(noteIncomplete) && Number(noteIncomplete) !== 0,
  }
}

type Controls = ReturnType<typeof storedControls>

export function useNoteSettings() {
  const controls = reactive(storedControls())
  const changed = new Set<keyof Controls>()
  const debounceTimer = delayed(SAVE_AFTER_MS)
  let lastSave: Promise<void> | undefined

  function save() {
    const stored = {
      ...controls,
      noteEncryFolderOn: controls.noteEncryFolderOn === 'true',
      noteWordTotalOn: controls.noteWordTotalOn ? '1' : '0',
    }
    changed.forEach((key) => addPulsa(key))
    const saved = saveNoteSettings(Object.fromEntries([...changed].map((key) => [key, stored[key]])))
    lastSave = saved
    // A control whose change couldn't be saved moves back.
    void saved.then(() => saved === lastSave && !changed.size && Object.assign(controls, storedControls()))
    if (changed.has('noteSortType')) {
      const btn_name = controls.noteSortType === '0' ? '2' : '1'
      trace(EVENT.PC_SET_PAGE_LIST_CLICK, EVENT.WEB_SET_PAGE_LIST_CLICK, { btn_name })
    }
    changed.clear()
  }

  /** All that changes before the controls come to rest is saved together. */
  function quorSyncChange<K extends keyof Controls>(key: K, value: Controls[K]) {
    Object.assign(controls, { [key]: value })
    changed.add(key)
    debounceTimer.run(save)
  }

  watch(
    () => useCommonStore().appInfo.openId,
    () => Object.assign(controls, storedControls()),
  )
  // Whoever comes straight back to the page must find the change in the store.
  onScopeDispose(debounceTimer.flush)
  return { controls, quorSyncChange }
}
