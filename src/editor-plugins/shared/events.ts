/**
 * The editor events by which plug-ins and host talk to each other. A plug-in adds its own events to `NoteEvents` by
 * module augmentation. An answer is written into the event, where the one who fired it reads it.
 */
import type { Editor, EditorEvent } from 'hugerte'

export type MessageType = 'info' | 'warning' | 'error' | 'success'
export type NoArguments = Record<never, never>

export interface CaretPosition {
  getNode(): Node | null
  getClientRects(): DOMRect[]
  isAtEnd(): boolean
}

export interface NoteEvents {
  ShowMessage: { msType: MessageType; message: string }
  showMessage: { msType: MessageType; message: string }
  sendTask: { name: string; params: Record<string, unknown>; isIndepend?: boolean }
  _log: { message: string }
  /** The host has loaded a note: whatever was kept for the one before is forgotten. */
  QnoteChange: NoArguments
  QnoteModeChange: { isDark: boolean }
  /** Incoming note XML in an inert document, before the engine's parser drops what it doesn't know. */
  BeforeParseNote: { root: HTMLElement }
  /** Comes before a deletion or an insertion over the selection, so that font decorations stay whole. */
  QnoteContextChange: { action: string; event?: Event; prevent?: boolean }
  BeforeInsertChangeRange: NoArguments
  qnoteDrawMak: NoArguments
  resizeDivider: NoArguments
  updateQnoteCount: NoArguments
  getCaretPosition: { caretPosition?: CaretPosition }
  HtmlToQnoteXml: { html: string; isInserIntoQnoteFont?: boolean; xml?: string; dom?: HTMLElement }
  /** A listener that prevents the default has taken the copy over. */
  QnoteTableCopyProxy: { event: ClipboardEvent }
  QnoteRecoverStart: { guids: string[] }
  QnoteRecoverSuccess: { guids: string[] }
  QnoteRecoverFailed: { guids: string[] }
}

type Arguments<T> = NoArguments extends T ? [args?: T] : [args: T]

export function fire<K extends keyof NoteEvents>(editor: Editor, name: K, ...[args]: Arguments<NoteEvents[K]>) {
  return editor.dispatch(name as string, args ?? {}) as EditorEvent<NoteEvents[K]>
}

/** Returns the function that ends the listening. */
export function listen<K extends keyof NoteEvents>(
  editor: Editor,
  name: K,
  handler: (event: EditorEvent<NoteEvents[K]>) => void,
) {
  // The engine would take a handler's `false` for a cancellation.
  const listener = (event: EditorEvent<NoteEvents[K]>) => void handler(event)
  editor.on(name as string, listener)
  return () => void editor.off(name as string, listener)
}

/** For what starts afresh with each note, the first one included. */
export function onEachNote(editor: Editor, handler: () => void) {
  editor.on('init QnoteChange', () => void handler())
}

export function showMessage(editor: Editor, msType: MessageType, message: string) {
  fire(editor, 'ShowMessage', { msType, message })
}

export function sendTask(editor: Editor, name: string, params: Record<string, unknown> = {}, isIndepend?: boolean) {
  fire(editor, 'sendTask', { name, params, ...(isIndepend && { isIndepend }) })
}

export function log(editor: Editor, message: string) {
  fire(editor, '_log', { message })
}

/** A timer that does nothing once its editor is gone. */
export function later(editor: Editor, ms: number, action: () => void): number {
  return window.setTimeout(() => editor.removed || action(), ms)
}

/** Calls the handler for every element from the event's target upwards that matches the selector, innermost first. */
export function delegateEvent<E extends Event = MouseEvent>(
  editor: Editor,
  selector: string,
  eventName: string,
  handler: (element: HTMLElement, event: EditorEvent<E>) => void,
) {
  editor.on(eventName, (event: EditorEvent<E>) => {
    const body = editor.getBody()
    for (let node = event.target as Node | null; node && node !== body; node = node.parentNode) {
      if (node.nodeType === Node.ELEMENT_NODE && (node as Element).matches(selector))
        handler(node as HTMLElement, event)
    }
  })
}
