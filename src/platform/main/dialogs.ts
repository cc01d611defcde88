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
}

export interface OpenOptions {
  title?: string
  /** The button that takes the choice. */
  buttonLabel?: string
  property: 'openDirectory' | 'openFile'
}

type MessageWindow = (options: MessageOptions) => Promise<number>

let messageWindow: MessageWindow | undefined

/** The shell puts in here how it shows a message. */
export function setMessageWindow(show: MessageWindow) {
  messageWindow = show
}

const FIRST = 0

function closed(reason: Error) {
  globalThis.__log?.info(`A message was not answered: ${reason.message}`)
  return FIRST
}

/** Gives the index of the clicked button; the first when the message was only closed. */
export async function showMessage(options: MessageOptions): Promise<number> {
  const answer = await ask({ kind: 'message', ...options }, messageWindow?.(options).catch(closed))
  return typeof answer === 'number' ? answer : FIRST
}

/** Gives the chosen paths, or nothing when the user cancelled. */
export async function chooseFiles({ title = '', property, buttonLabel }: OpenOptions): Promise<string[] | undefined> {
  const kind = property === 'openDirectory' ? 'folder' : 'file'
  const dialog = { kind: 'open' as const, title, buttons: buttonLabel ? [buttonLabel] : [] }
  const answer = await ask(dialog, path({ kind, title }))
  return Array.isArray(answer) ? answer : undefined
}

/** Gives the path under which the user wants a file to be saved, or nothing. */
export async function chooseSavePath(defaultName: string): Promise<string | undefined> {
  const answer = await ask({ kind: 'save', defaultName }, path({ kind: 'save', title: '', name: defaultName }))
  return Array.isArray(answer) ? answer[0] : undefined
}

/** Nothing where there is no display: the question stays open. */
function path(question: PathQuestion): Promise<string[] | undefined> | undefined {
  if (!hasDisplay()) return undefined
  return askForPath(question).then(
    (chosen) => (chosen ? [chosen] : undefined),
    (error: Error) => {
      globalThis.__log?.error('No file dialog can be shown: ', error)
      void showMessage({ title: 'Tolvane', message: error.message, buttons: ['OK'] })
      return undefined
    },
  )
}

type Answer = Parameters<Dialog['answer']>[0]

function ask(dialog: Omit<Dialog, 'answer'>, given: Promise<Answer> | undefined): Promise<Answer> {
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
  })
}
