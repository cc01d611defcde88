/** The three blank office files, as the few XML parts that their format demands. */
import { strToU8, zipSync } from 'fflate'

const SCHEMAS = 'http://schemas.openxmlformats.org'
const RELATIONS = `${SCHEMAS}/officeDocument/2006/relationships`
export const OFFICE_TYPE = 'application/vnd.openxmlformats-officedocument'

interface PackagePart {
  type: string
  xml: string
  /** The parts that this one refers to, as "rId1" and so on: the kind of relation, and the path. */
  links?: Record<string, string>
}

/** By path; the main part comes first. */
export type OfficePackage = Record<string, PackagePart>

export const blankDocument: OfficePackage = {
  'word/document.xml': {
    type: 'wordprocessingml.document.main',
    xml: `<document xmlns="${SCHEMAS}/wordprocessingml/2006/main"><body><p/></body></document>`,
  },
}

const SHEET_NAMES = `xmlns="${SCHEMAS}/spreadsheetml/2006/main" xmlns:r="${RELATIONS}"`

export const blankWorkbook: OfficePackage = {
  'xl/workbook.xml': {
    type: 'spreadsheetml.sheet.main',
    xml: `<workbook ${SHEET_NAMES}><sheets><sheet name="Sheet1" sheetId="1" r:id="rId1"/></sheets></workbook>`,
    links: { worksheet: 'worksheets/sheet1.xml' },
  },
  'xl/worksheets/sheet1.xml': {
    type: 'spreadsheetml.worksheet',
    xml: `<worksheet ${SHEET_NAMES}><sheetData/></worksheet>`,
  },
}

const DRAWING = `${SCHEMAS}/drawingml/2006/main`
const SLIDE_NAMES = `xmlns="${SCHEMAS}/presentationml/2006/main" xmlns:r="${RELATIONS}"`
const NO_SHAPES = `<cSld><spTree><nvGrpSpPr><cNvPr id="1" name=""/><cNvGrpSpPr/><nvPr/></nvGrpSpPr><grpSpPr/></spTree></cSld>`
const BASE_COLORS = { dk1: '000000', lt1: 'FFFFFF', dk2: '404040', lt2: 'E8E8E8' }
const ACCENTS = {
  ...{ accent1: '3B6FD4', accent2: 'E07B2E', accent3: '4C9F58', accent4: 'E0B12E', accent5: '8A5CC2' },
  ...{ accent6: 'C94A4A', hlink: '2456B8', folHlink: '7A4A9E' },
}
const COLORS = Object.entries({ ...BASE_COLORS, ...ACCENTS }).map(
  ([name, color]) => `<${name}><srgbClr val="${color}"/></${name}>`,
)
const ACCENT_MAP = Object.keys(ACCENTS).map((name) => `${name}="${name}"`)
const FONT = '<latin typeface="Arial"/><ea typeface=""/><cs typeface=""/>'
const FILL = '<solidFill><schemeClr val="phClr"/></solidFill>'
/** A theme has three styles of each kind. */
const styles = (list: string, style: string) => `<${list}>${style.repeat(3)}</${list}>`

/** A slide needs a layout, a layout a master, and a master a whole theme. */
export const blankPresentation: OfficePackage = {
  'ppt/presentation.xml': {
    type: 'presentationml.presentation.main',
    xml: `<presentation ${SLIDE_NAMES}><sldMasterIdLst><sldMasterId id="2147483648" r:id="rId1"/></sldMasterIdLst>
      <sldIdLst><sldId id="256" r:id="rId2"/></sldIdLst>
      <sldSz cx="12192000" cy="6858000"/><notesSz cx="6858000" cy="9144000"/></presentation>`,
    links: { slideMaster: 'slideMasters/slideMaster1.xml', slide: 'slides/slide1.xml', theme: 'theme/theme1.xml' },
  },
  'ppt/slides/slide1.xml': {
    type: 'presentationml.slide',
    xml: `<sld ${SLIDE_NAMES}>${NO_SHAPES}</sld>`,
    links: { slideLayout: '../slideLayouts/slideLayout1.xml' },
  },
  'ppt/slideLayouts/slideLayout1.xml': {
    type: 'presentationml.slideLayout',
    xml: `<sldLayout ${SLIDE_NAMES} type="blank">${NO_SHAPES}</sldLayout>`,
    links: { slideMaster: '../slideMasters/slideMaster1.xml' },
  },
  'ppt/slideMasters/slideMaster1.xml': {
    type: 'presentationml.slideMaster',
    xml: `<sldMaster ${SLIDE_NAMES}>${NO_SHAPES}<clrMap bg1="lt1" tx1="dk1" bg2="lt2" tx2="dk2" ${ACCENT_MAP.join(' ')}/>
      <sldLayoutIdLst><sldLayoutId id="2147483649" r:id="rId1"/></sldLayoutIdLst></sldMaster>`,
    links: { slideLayout: '../slideLayouts/slideLayout1.xml', theme: '../theme/theme1.xml' },
  },
  'ppt/theme/theme1.xml': {
    type: 'theme',
    xml: `<theme xmlns="${DRAWING}" name="Blank"><themeElements><clrScheme name="Blank">${COLORS.join('')}</clrScheme>
      <fontScheme name="Blank"><majorFont>${FONT}</majorFont><minorFont>${FONT}</minorFont></fontScheme>
      <fmtScheme name="Blank">${styles('fillStyleLst', FILL)}${styles('lnStyleLst', `<ln>${FILL}</ln>`)}
      ${styles('effectStyleLst', '<effectStyle><effectLst/></effectStyle>')}${styles('bgFillStyleLst', FILL)}
      </fmtScheme></themeElements></theme>`,
  },
}

function relations(links: Record<string, string>): string {
  const entries = Object.entries(links).map(
    ([kind, path], at) => `<Relationship Id="rId${at + 1}" Type="${RELATIONS}/${kind}" Target="${path}"/>`,
  )
  return `<Relationships xmlns="${SCHEMAS}/package/2006/relationships">${entries.join('')}</Relationships>`
}

export function packOfficeFile(officePackage: OfficePackage): Uint8Array {
  const parts = Object.entries(officePackage)
  const types = parts.map(
    ([path, { type }]) => `<Override PartName="/${path}" ContentType="${OFFICE_TYPE}.${type}+xml"/>`,
  )
  const files: Record<string, string> = {
    '[Content_Types].xml': `<Types xmlns="${SCHEMAS}/package/2006/content-types">
      <Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>
      ${types.join('')}</Types>`,
    '_rels/.rels': relations({ officeDocument: parts[0]![0] }),
  }
  for (const [path, { xml, links }] of parts) {
    files[path] = xml
    if (links) files[path.replace(/[^/]+$/, '_rels/$&.rels')] = relations(links)
  }
  const bytes = (xml: string) => strToU8(`<?xml version="1.0" encoding="UTF-8"?>${xml.replace(/\n\s*/g, '')}`)
  return zipSync(Object.fromEntries(Object.entries(files).map(([path, xml]) => [path, bytes(xml)])))
}
