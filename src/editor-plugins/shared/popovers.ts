/** The popover as the plug-ins see it that open one. It changes nothing itself: it reports each choice. */
import type { Editor } from 'hugerte'
import { readApplyToAll, writeApplyToAll } from './apply-to-all'
import { findInNote } from './dom'
import { listen } from './events'

export enum PopoverType {
  Style = 1,
  Font = 2,
  Layout = 3,
}

export interface PopoverRequest {
  /** The popover points at its target, where the pointer was. */
  event: { target: EventTarget | null; clientX: number }
  type?: PopoverType
  from: 'symbol' | 'font' | 'divider' | 'layout'
  params: {
    /** Names the caller in analytics. */
    taskId: number
    color?: string
    apply?: boolean
    applytext?: string
    /** The labels of the sizes. */
    range?: string[]
    count?: boolean
    num?: number
    numRange?: [number, number]
    text?: string
  }
}

export type PopoverChoice =
  | { changeType: 'color' | 'size'; value: string; isApplyAll: boolean }
  | { changeType: 'applyAll'; value: boolean; color: string; size?: string }
  | { changeType: 'count'; countType: 'minus' | 'plus'; value: number }
  | { changeType: 'item'; value: string }

declare module './events' {
  interface NoteEvents {
    popValueChange: PopoverChoice
    popoverChange: { status: boolean; popovertype: PopoverType }
  }
}

/** Hears the choices until this popover closes. */
export function openPopover(
  editor: Editor,
  request: PopoverRequest,
  onChoice: (choice: PopoverChoice) => void,
  onClose?: () => void,
) {
  // Otherwise the owner of one that is still open would get these choices too.
  editor.execCommand('HidePopover')
  editor.execCommand('ShowPopover', false, request)
  const stopChoices = listen(editor, 'popValueChange', onChoice)
  const stopWaiting = listen(editor, 'popoverChange', ({ status, popovertype }) => {
    if (status || popovertype !== (request.type ?? PopoverType.Style)) return
    stopChoices()
    stopWaiting()
    onClose?.()
  })
}

/** Gives the chosen colour or size to the symbol or divider, or to all of its kind. */
export function applyStyleChoice(
  editor: Editor,
  kind: 'symbol' | 'divider',
  element: HTMLElement,
  choice: PopoverChoice,
) {
  const style = (elements: HTMLElement[], values: { color?: string; size?: string }) => {
    for (const [name, value] of Object.entries(values)) {
      for (const each of elements) each.setAttribute(`data-popover-${name}`, value)
    }
  }
  const all = findInNote(editor, `.plugin-${kind}`)
  if (choice.changeType === 'applyAll') {
    const { value: apply, size, color } = choice
    if (apply) style(all, { size, color })
    writeApplyToAll(editor, kind, { apply, size, color })
  } else if (choice.changeType === 'color' || choice.changeType === 'size') {
    const values = { [choice.changeType]: choice.value }
    style(choice.isApplyAll ? all : [element], values)
    if (choice.isApplyAll) writeApplyToAll(editor, kind, { ...readApplyToAll(editor, kind), ...values })
  }
}

/** The bubble of a phone action makes room while a popover is open. */
export function setBubbleHidden(editor: Editor, isHidden: boolean) {
  const bubble = editor.getBody().querySelector('.plugin-bubble')
  if (bubble) editor.dom.setAttrib(bubble, 'data-hide', isHidden ? '1' : null)
}
