/** The two languages of the choice at the start. The settings offer all: `base/common/language-list.ts`. */
export const langs = [
  { txt: '中文', label: 'zh-CN' },
  { txt: '英文', label: 'en-US' },
]
