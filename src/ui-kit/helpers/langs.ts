/** The languages that the language chooser offers. */
export const langs = [
  { txt: '中文', label: 'zh-CN' },
  { txt: '英文', label: 'en-US' },
]
