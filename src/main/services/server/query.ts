/**
 * The parameters in a request's address. Keys and values are decoded one by one, so that an encoded "&" or "=" belongs
 * to the value. A client that encoded its "?" too is understood as well. Throws on a malformed escape.
 */
export function parseParams(url: string): Record<string, string> {
  const isEncodedWhole = !url.includes('?')
  const query = (isEncodedWhole ? decodeURIComponent(url) : url).split('?')[1] ?? ''
  const decode = isEncodedWhole ? String : decodeURIComponent
  const pieces = query.split('&').filter(Boolean)
  return Object.fromEntries(
    pieces.map((piece) => {
      const [key = '', ...value] = piece.split('=')
      return [decode(key), decode(value.join('='))]
    }),
  )
}
