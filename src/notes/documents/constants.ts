/** The limits of the documents feature. */

/** These apply to one selected document only. */
export const ONLY_SINGLE_SELECT_ACTIONS = ['download', 'rename', 'open']
/** Of a name without its extension, in the units of `getBLen`. */
export const docFileNameMaxLength = 100
/** The most files that one upload of the web build may pick. */
export const onceUploadDocFileNum = 20
export const uploadAccessPrefix = ['.xls', '.xlsx', '.doc', '.docx', '.ppt', '.pptx', '.txt', '.pdf']
