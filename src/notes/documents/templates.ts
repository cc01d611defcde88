/** What a new document starts from: its default name, the title of the dialog that asks for one, and a blank file. */
import { blankDocument, blankPresentation, blankWorkbook, OFFICE_TYPE, packOfficeFile } from './blank-files'
import type { OfficePackage } from './blank-files'

function blank(suffix: string, kind: string, type: string, content: OfficePackage) {
  const mime = `${OFFICE_TYPE}.${type}`
  return {
    name: `新建${kind}`,
    suffix,
    dialogTitle: `输入${kind}名称`,
    mime,
    /** A data URL. */
    get base64() {
      return `data:${mime};base64,${btoa(String.fromCharCode(...packOfficeFile(content)))}`
    },
  }
}

export const template = {
  docx: blank('docx', 'Word', 'wordprocessingml.document', blankDocument),
  xlsx: blank('xlsx', 'Excel', 'spreadsheetml.sheet', blankWorkbook),
  pptx: blank('pptx', 'PPT', 'presentationml.presentation', blankPresentation),
}
