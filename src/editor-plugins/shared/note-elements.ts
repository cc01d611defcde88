/** The elements that a stored note is written in. */

export const INLINE_ELEMENTS = [
  'qnote-rt',
  'qnote-font',
  'qnote-underline',
  'qnote-mark',
  'qnote-search',
  'qnote-symbol',
  'qnote-share',
  'qnote-inline-unknown',
]

export const BLOCK_ELEMENTS = [
  'qnote-title',
  'qnote-config',
  'qnote-layout',
  'layout-title',
  'layout-desc',
  'layout-subtitle',
  'layout-paragraph',
  'layout-paragraph1',
  'layout-paragraph2',
  'layout-date',
  'layout-image',
  'qnote-todo',
  'todo-item',
  'qnote-table',
  'table-tr',
  'table-td',
  'qnote-image',
  'qnote-video',
  'qnote-doc',
  'qnote-audio',
  'qnote-audio2',
  'qnote-divider',
  'qnote-location',
  'qnote-shorthand',
  'qnote-hdw',
  'qnote-unknown',
]

export const NOTE_ELEMENTS = [...INLINE_ELEMENTS, ...BLOCK_ELEMENTS]

/** The `qnotetype` of a note that was written with a pen. */
export const HANDWRITING_TYPE = 100
