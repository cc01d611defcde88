/**
 * Questions to the user: a message with buttons, and the choice of files and folders. An open question also stands in
 * `shown.dialogs`, where it can be read and answered.
 */
import { hasDisplay } from './facts'
import { askForPath, type PathQuestion } from './path-dialogs'
import { shown, type Dialog } from './shown'

export interface MessageOptions {
  title: string
  message: string
  buttons: string[]
  /** Takes the message away, as if the user had closed it. */
  signal?: AbortSignal
}

export interface OpenOptions {
  title?: string
  /** The label of the confirm button. */
  buttonLabel?: string
  property: 'openDirectory' | 'openFile'
}

type MessageWindow = (options: MessageOptions) => Promise<number>

let messageWindow: MessageWindow | undefined

/** Called by the shell at its start, with its way of showing a message. */
export function setMessageWindow(show: MessageWindow) {
  messageWindow = show
}

let explain = async (error: Error) => error.message

/** Sets the function that puts an error into the user's language. */
export function setExplanation(other: typeof explain) {
  explain = other
}

function closed(reason: Error) {
  globalThis.__log?.info(`A message was not answered: ${reason.message}`)
  return undefined
}

/** Returns the index of the clicked button; undefined when the message was closed. */
export async function showMessage(options: MessageOptions): Promise<number | undefined> {
  const { signal, ...message } = options
  const answer = await ask({ kind: 'message', ...message }, messageWindow?.(options).catch(closed), signal)
  return typeof answer === 'number' ? answer : undefined
}

/** Returns the chosen paths; undefined when the user cancelled. */
export async function chooseFiles({ title = '', property, buttonLabel }: OpenOptions): Promise<string[] | undefined> {
  const kind = property === 'openDirectory' ? 'folder' : 'file'
  const dialog = { kind: 'open' as const, title, buttons: buttonLabel ? [buttonLabel] : [] }
  const answer = await ask(dialog, pathsFrom({ kind, title }))
  return Array.isArray(answer) ? answer : undefined
}

/** Returns the path that the user chose for saving; undefined when cancelled. */
export async function chooseSavePath(
  defaultName: string,
  { title, buttonLabel }: Omit<OpenOptions, 'property'> = {},
): Promise<string | undefined> {
  const dialog = { kind: 'save' as const, defaultName, title, buttons: buttonLabel ? [buttonLabel] : undefined }
  const answer = await ask(dialog, pathsFrom({ kind: 'save', title: title ?? '', name: defaultName }))
  return Array.isArray(answer) ? answer[0] : undefined
}

/** Without a display no dialog is shown, and the question stays open for a test to answer. */
function pathsFrom(question: PathQuestion): Promise<string[] | undefined> | undefined {
  if (!hasDisplay()) return undefined
  return askForPath(question).then(
    (chosen) => (chosen ? [chosen] : undefined),
    (error: Error) => {
      globalThis.__log?.error('No file dialog can be shown: ', error)
      void explain(error).then((message) => showMessage({ title: 'Tolvane', message, buttons: ['OK'] }))
      return undefined
    },
  )
}

type Answer = Parameters<Dialog['answer']>[0]

function ask(
  dialog: Omit<Dialog, 'answer'>,
  given: Promise<Answer> | undefined,
  signal?: AbortSignal,
): Promise<Answer> {
  return new Promise((resolve) => {
    const open: Dialog = {
      ...dialog,
      answer(value) {
        shown.dialogs = shown.dialogs.filter((other) => other !== open)
        resolve(value)
      },
    }
    shown.dialogs.push(open)
    void given?.then(open.answer)
    signal?.addEventListener('abort', () => open.answer(undefined))
  })
}
