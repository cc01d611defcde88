/** What the editor remembers about a note on this computer, such as a tip that was closed. */
import type { Editor } from 'hugerte'
import { titleBlock } from './dom'

const STORAGE_KEY = 'qnote_editor_storage'

type FlagsByNote = Record<string, Record<string, unknown> | undefined>

/** Undefined when the entry is damaged; it is then left as it is. */
function readFlags(key: string): FlagsByNote | undefined {
  try {
    return JSON.parse(localStorage.getItem(STORAGE_KEY) || '{}') ?? {}
  } catch {
    console.error(`${key} stroage 解析失败`)
    return undefined
  }
}

export function getEditorFlag(editor: Editor, key: string): unknown {
  const guid = titleBlock(editor)?.dataset.guid
  if (!guid) return false
  const flags = readFlags(key)
  return flags && (flags[guid] ? flags[guid][key] : false)
}

export function setEditorFlag(editor: Editor, key: string, value: unknown) {
  const guid = titleBlock(editor)?.dataset.guid
  const flags = guid && readFlags(key)
  if (flags) localStorage.setItem(STORAGE_KEY, JSON.stringify({ ...flags, [guid]: { ...flags[guid], [key]: value } }))
}
