/** The note's "apply to all" choices for dividers, symbols and font decorations, kept in its configuration block. */
import type { Editor } from 'hugerte'
import { configBlock } from './dom'

export type ApplyToAllKind = 'divider' | 'symbol' | 'font' | 'layout'

export interface ApplyToAll {
  apply?: boolean
  color?: string
  size?: string
}

export function readApplyToAll(editor: Editor, kind: ApplyToAllKind): ApplyToAll {
  try {
    return JSON.parse(decodeURIComponent(configBlock(editor)?.getAttribute(`data-${kind}-info`) || '{}')) ?? {}
  } catch {
    // Written by another device in a form that we don't know: as if nothing was chosen.
    return {}
  }
}

export function writeApplyToAll(editor: Editor, kind: ApplyToAllKind, choice: ApplyToAll) {
  const stored = choice.apply ? choice : { apply: false }
  configBlock(editor)?.setAttribute(`data-${kind}-info`, encodeURIComponent(JSON.stringify(stored)))
}
