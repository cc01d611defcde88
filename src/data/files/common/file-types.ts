/** Which extensions belong to which kind of file, and the titles that notes without a text get from their files. */

const extensions = (list: string): readonly string[] => list.trim().split(/\s+/)

export const MIME_FILE_TYPE_OBJECT = {
  AUDIO: extensions(`amr awb m4a mka mp1 mp2 mp3 mpga ogg wav wma mid midi xmf rtttl smf imy rtx ota mxmf flac mhas aac
    oga ape opus qcq mmf gsm dff pmd dsf dsd vms sns svs cue vts`),
  VIDEO: extensions(`3g2 3gp 3gpp 3gpp2 asf avi m4v mkv mov mp4 mpeg mpg rm rmvb wmv divx flv ram rv f4v vob webm qt tp
    ts m2ts mts k3g acc`),
  IMAGE: extensions('bmp gif jpeg jpg png wbmp webp heic heif dng cr2 nef nrw arw rw2 orf raf pef srw'),
  PDF: extensions('pdf'),
  PPT: extensions('ppt pptx pot potx pps ppsx dps dpt pptm potm ppsm'),
  EXCEL: extensions('xls xlsx csv et ett xlt xltx xlsm'),
  WORD: extensions('doc docx dot wps dotx docm dotm rtf'),
  TABLE: extensions('table'),
  HDWPIC: extensions('hdwpic'),
}

export type FileKind = Lowercase<keyof typeof MIME_FILE_TYPE_OBJECT>

/** The kind of an extension, which is given without its dot and in any case. */
export function formatType(extension?: string | null): FileKind | '' {
  const wanted = extension?.toLowerCase() ?? ''
  const [kind = ''] = Object.entries(MIME_FILE_TYPE_OBJECT).find(([, list]) => list.includes(wanted)) ?? []
  return kind.toLowerCase() as FileKind | ''
}

export const titleResourceMap: Partial<Record<FileKind | '', string>> = {
  image: '图片笔记',
  video: '视频笔记',
  audio: '录音笔记',
  pdf: '文档笔记',
  ppt: '文档笔记',
  word: '文档笔记',
  excel: '文档笔记',
  table: '表格笔记',
}
/** @public */
export const resourceMimeArray = Object.keys(titleResourceMap)

export const resourceCategoryTitleMap: Partial<Record<number, string>> = {
  3: '图片笔记',
  4: '图片笔记',
  5: '录音笔记',
  6: '音频笔记',
  7: '视频笔记',
  8: '文档笔记',
  9: '表格笔记',
}
/** @public */
export const categoryArray = Object.keys(resourceCategoryTitleMap).map(Number)

// Unlike `formatType`, the tests below compare exactly: "JPG" is no picture to them.
const oneOf = (list: readonly string[]) => (extension: string) => list.includes(extension)
const { IMAGE, AUDIO, VIDEO, WORD, EXCEL, PPT, PDF } = MIME_FILE_TYPE_OBJECT

export const isImageFile = oneOf(IMAGE)
export const isAudioFile = oneOf(AUDIO)
export const isVideoFile = oneOf(VIDEO)
export const isDocFile = oneOf(WORD)
export const isXlsFile = oneOf(EXCEL)
export const isPptFile = oneOf(PPT)
export const isPdfFile = oneOf(PDF)
export const isTxtFile = oneOf(['txt'])
/** @public */
export const isApkFile = oneOf(['apk'])
/** @public */
export const isRarFile = oneOf(['rar'])
/** @public */
export const isZipFile = oneOf(['zip'])
/** @public */
export const is7zFile = oneOf(['7z'])
/** @public */
export const isVcfFile = oneOf(['vcf'])
/** @public */
export const isCsvFile = oneOf(['csv'])
/** @public */
export const isVcsFile = oneOf(['vcs'])
/** @public */
export const isSmsFile = oneOf(['sms'])
/** @public */
export const isCrtFile = oneOf(['crt'])
/** @public */
export const isHtmlFile = oneOf(['html', 'htm'])
/** @public */
export const isCompressedFile = oneOf(extensions('ar cpio jar tar tar.gz tgz gz tar.bz2 tbz2 bz2'))
/** @public */
export const isReadFile = oneOf(extensions('umd chm epub ebk3'))

/** The extensions that the notes accept as documents. */
export const DOC_DICT = [...WORD, ...EXCEL, ...PPT, ...PDF, 'txt']
