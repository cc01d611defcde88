/** The record of one file on its way into the local store or onto the cloud disk. Callers get the live record. */
import axios, { type CancelTokenSource } from 'axios'
import { types as mimeTypes } from 'mime-types'
import { isWeb } from '@/base/common/build'
import type { DiskReply, PreUpload } from './cloud-disk-api'
import { getSuffix, stripFilename } from './common/file-names'
import { isImageFile, isTxtFile, isVideoFile } from './common/file-types'
import { newTransferState, type TransferState } from './progress'

/** A file, with what its caller says about where it belongs. */
export interface NoteFile extends File {
  /** The name to store it under. */
  extName?: string
  source?: 'Resource' | 'Document'
  noteGuid?: string
  docGuid?: string
}

/** "abandon": the service refused the file. */
export type UploadResult = 'success' | 'fail' | 'abandon' | 'emptyfile' | 'oversize' | 'nomorespace'
export type UploadStatus = UploadResult | 'waiting' | 'uploading' | 'deleteTask'

export enum MetaType {
  Picture = 1,
  Video = 2,
  Text = 3,
  Other = 99,
}

export interface UploadingFile extends TransferState {
  index: number
  isWeb: boolean
  file: NoteFile
  fileSize: number
  fileName: string
  metaType: MetaType
  mimeType: string
  lastModified: number
  suffix: string
  source: string
  width: number
  height: number
  /** In milliseconds. */
  duration: number
  rotate: number
  /** False: a retry keeps the checksum and the measurements. */
  needCheck: boolean
  preRes: Partial<DiskReply<PreUpload>> | null
  /** The cloud id and the file server; on the desktop the record's id and the stored path. */
  metaId: string
  domain: string
  checkSum: string
  /** The MD5 of each part, and the part to send next. */
  checkSumRange: string[]
  checkSumRangeIndex: number
  checkSumThumbnail: string
  needAsPart: boolean
  partSize: number
  thumbStyle: string
  thumbPath: string
  status: UploadStatus
  /** Set by the task's holder to stop it. */
  delete: boolean
  uploaded: boolean
  cancelTokenSource: CancelTokenSource
  /** The system's error code, when the local store refused the file. */
  errcode?: string
}

/** The fields that don't depend on the file. */
export const blankTask = () => ({
  ...newTransferState(),
  width: 0,
  height: 0,
  duration: 0,
  rotate: 0,
  needCheck: true,
  preRes: null,
  metaId: '',
  domain: '',
  checkSum: '',
  checkSumRange: [],
  checkSumRangeIndex: 0,
  checkSumThumbnail: '',
  needAsPart: false,
  partSize: 0,
  thumbStyle: '',
  thumbPath: '',
  status: 'waiting' as const,
  delete: false,
  uploaded: false,
})

// The library's types offer it as a value only on the default export.
// eslint-disable-next-line import/no-named-as-default-member
export const newCancelHandle = () => axios.CancelToken.source()

/** Also writes the cleaned name back into the file's `extName`. */
export function newTask(file: NoteFile, index: number): UploadingFile {
  const fileName = cleanName(file.extName || file.name)
  file.extName = fileName
  return {
    ...blankTask(),
    index,
    isWeb,
    file,
    fileSize: file.size,
    fileName,
    metaType: getFileMetaType(fileName),
    mimeType: mimeTypes[extensionOf(fileName)] ?? '',
    lastModified: file.lastModified,
    suffix: getSuffix(file),
    source: file.source || 'Resource',
    cancelTokenSource: newCancelHandle(),
  }
}

function cleanName(given: string): string {
  const name = stripFilename(given).replace(/^\./, '-.') || '-'
  // A voice recording.
  return name.includes('RECD_') ? `${name}.mp3` : name
}

const extensionOf = (name: string) => getSuffix({ name }).toLowerCase()

export function getFileMetaType(name: string): MetaType {
  const extension = extensionOf(name)
  if (isImageFile(extension)) return MetaType.Picture
  if (isVideoFile(extension)) return MetaType.Video
  return isTxtFile(extension) ? MetaType.Text : MetaType.Other
}
