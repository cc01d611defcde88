/**
 * Online word processors wrap a copy in a bold element whose style says that it isn't bold, and write bold words as
 * styles too. A note keeps no such style, so its elements have to tell.
 */
import { closest, findAll, rename, textNodesOf } from '../../shared/dom'

const FORMATS = [
  { name: 'strong', names: 'strong, b', property: 'font-weight', isOn: /^(?:bold|[6-9]|1000)/ },
  { name: 'em', names: 'em, i', property: 'font-style', isOn: /^(?:italic|oblique)/ },
]

export function keepStyledFormats(root: Element) {
  const misnamed = FORMATS.flatMap(({ names, property, isOn }) =>
    findAll(root, names).filter(({ style }) => {
      const value = style.getPropertyValue(property)
      return value && !isOn.test(value)
    }),
  )
  if (!misnamed.length) return
  for (const element of misnamed) rename(element, 'span')
  for (const { name, names, property, isOn } of FORMATS) {
    for (const text of textNodesOf(root)) {
      const value = closest(text, `[style*="${property}"]`)?.style.getPropertyValue(property) ?? ''
      if (!isOn.test(value) || !text.data.trim() || closest(text, names)) continue
      const format = root.ownerDocument.createElement(name)
      text.replaceWith(format)
      format.append(text)
    }
  }
}
