/** Looks up installed programs in the Windows registry. */
import { existsSync } from 'node:fs'
import { commonLog } from '@/base/common/log'
import { textOf } from '@/base/main/texts'
import { runCommand } from '@/platform/main/commands'
import { showMessage } from '@/platform/main/dialogs'

const UNINSTALL = 'HKLM\\SOFTWARE\\WOW6432Node\\Microsoft\\Windows\\CurrentVersion\\Uninstall'

/** Gives the callback the path of the program's icon. Without one the user is told that the software wasn't found. */
export async function getSoftwarePath(name: string, callback: (iconPath: string) => void): Promise<void> {
  const path = await findIcon(name)
  if (path) callback(path)
  else
    await showMessage({ title: await textOf('ti-shi'), message: await textOf('software-not-found'), buttons: ['OK'] })
}

async function findIcon(name: string): Promise<string | undefined> {
  try {
    const keys = (await runCommand('reg', ['query', UNINSTALL])).split(/\r?\n/)
    const key = keys.find((each) => each.trim().split('\\').at(-1) === name)
    if (!key) return undefined
    const output = await runCommand('reg', ['query', key.trim(), '/v', 'DisplayIcon'])
    const path = /DisplayIcon\s+REG_\w+\s+(.*?)\s*$/m.exec(output)?.[1]
    return path && existsSync(path) ? path : undefined
  } catch (error) {
    commonLog(`getSoftwarePath error: ${error}`)
    return undefined
  }
}
