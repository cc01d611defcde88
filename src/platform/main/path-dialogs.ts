/** Has the system show its own dialog for a file or folder, with the programs that each system brings for that. */
import os from 'node:os'
import { runCommand } from './commands'

export interface PathQuestion {
  kind: 'file' | 'folder' | 'save'
  title: string
  /** The suggested name of the file to be saved. */
  name?: string
}

type Command = [program: string, ...args: string[]]

/** The commands that can show the dialog. The first one that is installed is used. */
const COMMANDS: Record<string, (question: PathQuestion) => Command[]> = {
  linux({ kind, title, name = '' }) {
    const zenity = { file: [], folder: ['--directory'], save: ['--save', '--confirm-overwrite', `--filename=${name}`] }
    const kdialog = {
      file: ['--getopenfilename', os.homedir()],
      folder: ['--getexistingdirectory', os.homedir()],
      save: ['--getsavefilename', name],
    }
    return [
      ['zenity', '--file-selection', `--title=${title}`, ...zenity[kind]],
      ['kdialog', '--title', title, ...kdialog[kind]],
    ]
  },

  darwin({ kind, title, name = '' }) {
    const choose = { file: 'choose file', folder: 'choose folder', save: 'choose file name default name fileName' }
    const script = ['on run {title, fileName}', `POSIX path of (${choose[kind]} with prompt title)`, 'end run']
    return [['osascript', ...script.flatMap((line) => ['-e', line]), title, name]]
  },

  win32({ kind, title, name = '' }) {
    const quoted = (text: string) => `'${text.replaceAll("'", "''")}'`
    const dialog = { file: 'OpenFileDialog', folder: 'FolderBrowserDialog', save: 'SaveFileDialog' }[kind]
    const settings = kind === 'folder' ? { Description: title } : { Title: title, FileName: name }
    const script = [
      'Add-Type -AssemblyName System.Windows.Forms',
      '[Console]::OutputEncoding = [Text.Encoding]::UTF8',
      `$dialog = New-Object System.Windows.Forms.${dialog}`,
      ...Object.entries(settings).map(([key, value]) => `$dialog.${key} = ${quoted(value)}`),
      `if ($dialog.ShowDialog() -eq 'OK') { $dialog.${kind === 'folder' ? 'SelectedPath' : 'FileName'} }`,
    ]
    return [['powershell', '-NoProfile', '-STA', '-Command', script.join('; ')]]
  },
}

const CANCELLED = 1

/** Returns the chosen path, or undefined when the user cancelled. Rejects when no dialog program is installed. */
export async function askForPath(question: PathQuestion): Promise<string | undefined> {
  const commands = COMMANDS[process.platform]!(question)
  for (const [program, ...args] of commands) {
    try {
      return (await runCommand(program, args, { endsWithThisProgram: true })).trim() || undefined
    } catch (error) {
      const { code, signal } = error as { code?: unknown; signal?: unknown }
      if (code === CANCELLED || signal) return undefined
      if (code !== 'ENOENT') throw error
    }
  }
  const names = commands.map(([program]) => program).join(' or ')
  throw new Error(`To choose files and folders, Tolvane needs the program ${names}. Please install it.`)
}
