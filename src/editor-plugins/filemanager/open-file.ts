/** Hands the file of a block to the user: to the system's program for it, or as a download. */
import type { Editor } from 'hugerte'
import type { hybridBridgeAsync } from '@/base/bridge'
import { sourcePath } from '@/data/files/source-path'
import { fire } from '../shared/events'
import { fileManager } from '../shared/resources'
import { runFileCommand } from './file-work'
import { addressesOf, storedFileOf } from './stored-files'

/** The path comes from the file store and never from the block, whose markup a note could have forged. */
export async function openWithSystem(editor: Editor, guid: string | undefined, noProgramText: string) {
  const addresses = await addressesOf(storedFileOf(editor, guid))
  const bridge = (globalThis as { hybridBridgeAsync?: typeof hybridBridgeAsync }).hybridBridgeAsync
  if (!addresses || !bridge) return
  const filePath = sourcePath(addresses.origin)
  const { err } = await bridge('common/triggerRecallOfficeSoft', { filePath }).catch(() => ({ err: true }))
  if (err) fire(editor, 'showMessage', { message: noProgramText, msType: 'warning' })
}

/** For the selected block. A web page can't start a program, so there the file is downloaded. */
export function openOrDownload(editor: Editor, { dataset }: HTMLElement) {
  if (fileManager()?.IS_WEB)
    runFileCommand(editor, 'DownloadFile', { metaId: dataset.metaid, filename: dataset.filename })
  else fire(editor, 'QnoteOpenFileBySys')
}
