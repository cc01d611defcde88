/** Has the system show its own dialog for a file or folder, with the programs that each system brings for that. */
import os from 'node:os'
import { join } from 'node:path'
import { runCommand } from './commands'
import { runPowerShell } from './powershell'
import { UserError } from './user-error'

export interface PathQuestion {
  kind: 'file' | 'folder' | 'save'
  title: string
  /** The suggested name of the file to be saved. */
  name?: string
}

/** Each prints the chosen path, and nothing when the user has cancelled. */
const DIALOGS: Record<string, (question: PathQuestion) => Promise<string>> = {
  async linux({ kind, title, name = '' }) {
    const zenity = { file: [], folder: ['--directory'], save: ['--save', '--confirm-overwrite', `--filename=${name}`] }
    const kdialog = { file: '--getopenfilename', folder: '--getexistingdirectory', save: '--getsavefilename' }
    const commands = [
      ['zenity', '--file-selection', `--title=${title}`, ...zenity[kind]],
      ['kdialog', '--title', title, kdialog[kind], join(os.homedir(), name)],
    ] as const
    for (const [program, ...args] of commands) {
      try {
        return await runCommand(program, args, { isDialog: true })
      } catch (error) {
        const { code } = error as { code?: unknown }
        if (code === CANCELLED) return ''
        if (code !== 'ENOENT') throw error
      }
    }
    throw new UserError('Neither zenity nor kdialog is installed.', 'file-dialog-missing')
  },

  darwin({ kind, title, name = '' }) {
    const choose = { file: 'choose file', folder: 'choose folder', save: 'choose file name default name fileName' }
    const script = [
      'on run {title, fileName}',
      'try',
      `return POSIX path of (${choose[kind]} with prompt title)`,
      'on error number -128', // The user has cancelled.
      'return ""',
      'end try',
      'end run',
    ]
    const args = [...script.flatMap((line) => ['-e', line]), '--', title, name]
    return runCommand('osascript', args, { isDialog: true })
  },

  win32({ kind, title, name = '' }) {
    const dialog = { file: 'OpenFileDialog', folder: 'FolderBrowserDialog', save: 'SaveFileDialog' }[kind]
    const script = [
      "$ErrorActionPreference = 'Stop'",
      'Add-Type -AssemblyName System.Windows.Forms',
      '[Console]::OutputEncoding = [Text.Encoding]::UTF8',
      `$dialog = New-Object System.Windows.Forms.${dialog}`,
      ...(kind === 'folder'
        ? ['$dialog.Description = $env:DIALOG_TITLE']
        : ['$dialog.Title = $env:DIALOG_TITLE', '$dialog.FileName = $env:DIALOG_FILE']),
      // Windows puts the windows of a program in the background behind others, unless their owner is always on top.
      '$owner = New-Object System.Windows.Forms.Form -Property @{ TopMost = $true }',
      `if ($dialog.ShowDialog($owner) -eq 'OK') { $dialog.${kind === 'folder' ? 'SelectedPath' : 'FileName'} }`,
    ]
    const values = { DIALOG_TITLE: title, DIALOG_FILE: name }
    return runPowerShell(script.join('; '), values, { isDialog: true })
  },
}

/** What the programs of Linux exit with. */
const CANCELLED = 1

/** Returns the chosen path, or undefined when the user cancelled. Rejects when no dialog can be shown. */
export async function askForPath(question: PathQuestion): Promise<string | undefined> {
  try {
    return (await DIALOGS[process.platform]!(question)).trim() || undefined
  } catch (error) {
    // This program is ending, and has ended the dialog.
    if ((error as { signal?: unknown }).signal) return undefined
    throw error
  }
}
