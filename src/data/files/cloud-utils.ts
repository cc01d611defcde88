/** `cloudUtils`: the small functions that the file classes and the notes' documents share. */
export { noop } from './callbacks'
export * from './common/file-types'
export { generateFileName, getSuffix, stripFilename, testFilename } from './common/file-names'
export * from './conversions'
export { readFile, renameFile, saveFile } from './local-store'
export { getOnceStsToken, getOpenId, getStsToken } from './sts-token'
