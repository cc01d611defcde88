/**
 * The system's dialogs: a message with buttons, and the choice of files and folders. Where the system has a program
 * that shows them it does; the open question also stands in `shown.dialogs`, where it can be read and answered.
 */
import { runCommand } from './commands'
import { shown, type Dialog } from './shown'

export interface MessageOptions {
  kind?: 'info' | 'error' | 'question'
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

/** Gives the index of the clicked button; the first when the dialog was only closed. */
export async function showMessage({ kind = 'info', title, message, buttons }: MessageOptions): Promise<number> {
  const answer = await ask({ kind: 'message', title, message, buttons }, async () => {
    const [first = 'OK', ...others] = buttons
    const extra = others.flatMap((label) => ['--extra-button', label])
    const output = await zenity([
      `--${kind}`,
      `--title=${title}`,
      `--text=${escapeMarkup(message)}`,
      `--ok-label=${first}`,
      ...extra,
    ])
    return Math.max(buttons.indexOf(output), 0)
  })
  return typeof answer === 'number' ? answer : 0
}

/** Gives the chosen paths, or nothing when the user cancelled. */
export async function chooseFiles({ title = '', property, buttonLabel }: OpenOptions): Promise<string[] | undefined> {
  const answer = await ask({ kind: 'open', title, buttons: buttonLabel ? [buttonLabel] : [] }, async () => {
    const kind = property === 'openDirectory' ? ['--directory'] : []
    const path = await zenity(['--file-selection', `--title=${title}`, ...kind])
    return path ? [path] : undefined
  })
  return Array.isArray(answer) ? answer : undefined
}

/** Gives the path under which the user wants a file to be saved, or nothing. */
export async function chooseSavePath(defaultName: string): Promise<string | undefined> {
  const answer = await ask({ kind: 'save', defaultName }, async () => {
    const path = await zenity(['--file-selection', '--save', '--confirm-overwrite', `--filename=${defaultName}`])
    return path ? [path] : undefined
  })
  return Array.isArray(answer) ? answer[0] : undefined
}

type Answer = Parameters<Dialog['answer']>[0]

function ask(dialog: Omit<Dialog, 'answer'>, showNative: () => Promise<Answer>): Promise<Answer> {
  return new Promise((resolve) => {
    const open: Dialog = {
      ...dialog,
      answer(value) {
        shown.dialogs = shown.dialogs.filter((other) => other !== open)
        resolve(value)
      },
    }
    shown.dialogs.push(open)
    if (process.env.DISPLAY || process.env.WAYLAND_DISPLAY) showNative().then(open.answer, () => {})
  })
}

const CANCELLED = 1

async function zenity(args: string[]): Promise<string> {
  try {
    return (await runCommand('zenity', args)).trim()
  } catch (error) {
    // A cancelled dialog and an extra button both end with this code; the button's label is printed.
    const { code, stdout } = error as { code?: unknown; stdout?: Buffer }
    if (code === CANCELLED) return String(stdout ?? '').trim()
    throw error
  }
}

const escapeMarkup = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;')
