// Writes Apple's property lists, as far as an application's description needs them.

type Value = string | boolean | Value[] | { [key: string]: Value }

export function propertyList(values: Record<string, Value>): string {
  return `<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE plist PUBLIC "-//Apple//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">
<plist version="1.0">${element(values)}</plist>
`
}

function element(value: Value): string {
  if (typeof value === 'boolean') return `<${value}/>`
  if (typeof value === 'string') return `<string>${value.replaceAll('&', '&amp;').replaceAll('<', '&lt;')}</string>`
  if (Array.isArray(value)) return `<array>${value.map(element).join('')}</array>`
  const entries = Object.entries(value).map(([key, inner]) => `<key>${key}</key>${element(inner)}\n`)
  return `<dict>\n${entries.join('')}</dict>`
}
