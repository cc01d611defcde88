/** How the notes cloud is reached: under two prefixes, and with encrypted bodies, which get encrypted replies. */
import settings from '../../config/settings.json' with { type: 'json' }
import { noteEncryptor } from '../../src/data/common/note-cipher.ts'
import { RawAnswer, Refusal, type Route, type Routes } from './service.ts'

/** For the web build and for the desktop. */
const PREFIXES = ['/note-api', '/qbusiness']
const UNREADABLE = 10_002

const encryptors = Object.values(settings.noteCipherKeys).map(noteEncryptor)

/** Each handler gets the request's plain body. */
export function noteRoutes(handlers: Record<string, (body: never) => unknown>): Routes {
  const routes = Object.entries(handlers).flatMap(([path, handle]) => {
    const route: Route = ({ body }) => {
      const sealed = (body as { wbq_param?: string } | undefined)?.wbq_param
      if (sealed === undefined) return handle(body as never)
      const { encryptor, plain } = decrypt(sealed)
      const data = handle(plain)
      if (data instanceof RawAnswer) return data
      return new RawAnswer({ body: { wbq_response: encryptor.encrypt(JSON.stringify({ code: 0, data })).data } })
    }
    return PREFIXES.map((prefix) => [prefix + path, route])
  })
  return Object.fromEntries(routes)
}

/** This one server plays all three environments. */
function decrypt(sealed: string) {
  for (const encryptor of encryptors) {
    try {
      return { encryptor, plain: JSON.parse(encryptor.decrypt(sealed).data) as never }
    } catch {
      continue
    }
  }
  throw new Refusal(UNREADABLE, 'wbq_param is unreadable')
}
