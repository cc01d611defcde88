/** Brings the file of a layout's picture into the store, and makes it a resource of the note. */
import type { Editor, MetaSource } from 'hugerte'
import { resultOf, uploadOf, type Start } from '../filemanager/transfers'

/** Undefined when the file couldn't be stored. */
async function sourceFrom(start: Start): Promise<MetaSource | undefined> {
  const { status, metaId, domain, fileSize, fileName } = await resultOf(start)
  return status === 'success' && metaId ? { metaId, domain, fileSize, fileName } : undefined
}

export const storeFile = (file: File) => sourceFrom(uploadOf(file))

export const copyFile = (metaId: string, filename: string) =>
  sourceFrom(({ CopyFile }, onFinish) => new CopyFile({ metaInfos: [{ metaId, filename }], onFinish }).start())

/** The host finds the file by these two entries when it saves. */
export function addResource(editor: Editor, guid: string, filename: string, source: MetaSource) {
  Object.assign((editor.metaSourceMap ??= {}), { [guid]: { ...source, guid }, [filename]: guid })
}
