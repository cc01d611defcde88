/** Renames a stored file within its folder. Pages and main process both do, each with its own way to the disk. */
import { commonLog } from '@/base/common/log'

export type RenameResult = { ok: true; code: 1; msg: string; data: string } | { ok: false; code: 2 | 3; msg: string }

export const FILE_MISSING = '文件不存在'

interface Disk {
  stat(path: string): Promise<object | undefined>
  rename(from: string, to: string): Promise<void>
  safeFileName(name: string): string
  fixPCFilePath(path: string): string
}

/**
 * Returns false when the path or the name is missing or empty, before the disk is touched.
 * Failures of the disk are returned as codes, not thrown.
 */
export async function renameStoredFile(disk: Disk, path?: string, name?: string): Promise<RenameResult | false> {
  if (!path || !name) return false
  const from = disk.fixPCFilePath(path)
  // A `stat` that rejects counts as a missing file, so the rename is not tried.
  if (!(await disk.stat(from).catch(() => undefined))) {
    commonLog(`renameFile fs.stat error: ${from} is missing`, 'error')
    return { ok: false, code: 2, msg: FILE_MISSING }
  }
  // Keeps the folder with its last slash: `/notes/a.txt` and the safe name `b.txt` give
  // `/notes/b.txt`.
  const to = from.slice(0, from.lastIndexOf('/') + 1) + disk.safeFileName(name)
  try {
    await disk.rename(from, to)
    return { ok: true, code: 1, msg: '成功', data: to }
  } catch (error) {
    const msg = (error as Error).message
    commonLog(`renameFile fs.rename error: ${msg}`, 'error')
    return { ok: false, code: 3, msg }
  }
}
