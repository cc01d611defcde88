/** Opens and converts documents with outside programs. Paths are passed as arguments, never through a shell. */
import type { ChildProcess } from 'node:child_process'
import { extname, join } from 'node:path'
import { commonLog } from '@/base/common/log'
import { DOC_DICT, MIME_FILE_TYPE_OBJECT } from '@/data/files/common/file-types'
import { appPaths } from '@/platform/main/app-paths'
import { startProgram } from '@/platform/main/commands'
import { isMac } from '@/platform/main/facts'
import { TOOLS_PROGRAM } from './tools-manager'

const { IMAGE, VIDEO, AUDIO } = MIME_FILE_TYPE_OBJECT
const OPENED_TYPES = [...DOC_DICT, ...IMAGE, ...VIDEO, ...AUDIO]

/** Opens a document with the program that the system has for it. It stays open when this program ends. */
export async function recallOfficeSoft(filePath: string): Promise<{ msg: 'success' }> {
  // The files of notes come from other devices too, and the system would run a program.
  const type = extname(filePath).slice(1).toLowerCase()
  if (!OPENED_TYPES.includes(type)) throw new Error(`Files of the type "${type}" are not opened`)
  const folder = appPaths.exeDir
  if (!isMac()) {
    commonLog(`officeSoft path:${folder}`)
    commonLog(`-----打开文件状态命令:${folder}\\${TOOLS_PROGRAM} ${filePath}`)
  }
  const opener = isMac() ? 'open' : join(folder, TOOLS_PROGRAM)
  const code = await exitCode(startProgram(opener, [filePath], { stdio: 'ignore', detached: true }))
  if (code !== 0) throw new Error(`file open error code:${code}`)
  return { msg: 'success' }
}

/** Converts a document. Never rejects: the converter's exit code tells how it went. */
export async function exportFile(source: string, destination: string): Promise<{ code: number | null; path: string }> {
  const converter = isMac() ? join(appPaths.resources, 'Drelling/Carvelo') : join(appPaths.exeDir, TOOLS_PROGRAM)
  commonLog(`-----导出文件路径:${converter}`)
  const code = await exitCode(startProgram(converter, [source, destination], { stdio: 'ignore' }))
  commonLog(`-----导出文件状态码:${code}`)
  return { code, path: destination }
}

/** Also resolves, with a negative code or null, when the program can't be started. */
function exitCode(program: ChildProcess): Promise<number | null> {
  return new Promise((resolve) => program.once('close', resolve))
}
