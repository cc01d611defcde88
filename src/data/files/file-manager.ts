/** Importing this sets the page global `FileManager`, by which the editor's plug-ins reach the files of notes. */
import { isDeskTop, isWeb } from '@/base/common/build'
import * as noteFiles from '.'

const members = {
  FileUpload: noteFiles.FileUpload,
  DownloadFile: noteFiles.DownloadFile,
  CopyFile: noteFiles.CopyFile,
  TransformFile: noteFiles.TransformFile,
  TempFile: noteFiles.TempFile,
  getFileDomain: noteFiles.getFileDomain,
  getPeviewUrl: noteFiles.getPeviewUrl,
  getPeviewUrlBatch: noteFiles.getPeviewUrlBatch,
  getThumbPeviewUrl: noteFiles.getThumbPeviewUrl,
  getThumbPeviewUrlBatch: noteFiles.getThumbPeviewUrlBatch,
  recoverFile: noteFiles.recoverFile,
  statFile: noteFiles.statFile,
  IS_WEB: isWeb,
  IS_PC: isDeskTop,
}

type OwnMembers = typeof members

/** The notes augment this with their look-ups, and add them with `Object.assign`. */
export interface FileManagerMembers extends OwnMembers {}

declare global {
  var FileManager: FileManagerMembers
}

globalThis.FileManager = Object.assign(globalThis.FileManager ?? {}, members)
