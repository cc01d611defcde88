/** `OutsideLoginBase`: the requests of a login, for which there is no account and no client yet. */
import { getJsonParse, isJSON } from '@/base/common/json'
import { FORM_BODY, send, type RequestHeaders } from '../clients/http'

export class OutsideLoginBase {
  /** The provider's sign-in page. Empty for a login with a password. */
  authCodeUrl = ''

  constructor(
    readonly type: string,
    readonly username = '',
  ) {}

  /** Rejects when the server gives no answer, or none in JSON. */
  async request<T>(
    url: string,
    method = 'GET',
    body?: string,
    headers?: RequestHeaders,
  ): Promise<Partial<T> & { error?: number }> {
    const { status, text } = await send(url, method, body, { ...FORM_BODY, ...headers })
    if (!status || (status === 200 && !isJSON(text))) throw new Error(`No usable answer from ${url}`)
    return (status === 200 ? getJsonParse(text) : { error: status }) as Partial<T>
  }
}
