/** The local server's answers: an object with code and data, or plain text for two old routes. */
import type { IncomingMessage } from 'node:http'

export enum RES_CODE {
  SUCCESS = '000000',
  NOT_FOUND = '404',
  FAILED = '000001',
  /** The main window's page isn't there. */
  WEB_CONTENT_NOT_FOUND = '000002',
  TIME_OUT = '000003',
  CONNECT_BUSY = '000100',
  NOT_FOUND_IP = '000101',
  PING_FAIL = '000102',
}

export interface Reply {
  code: RES_CODE
  data: unknown
}

export interface RequestRecord {
  /** The address up to its first "?". */
  pathname: string
  method: string
  /** The whole address as it came. */
  queryStr: string
  /** The body; empty for a websocket. */
  paramsStr: string
}

export type HttpHandler = (params: RequestRecord, request: IncomingMessage) => Reply | string | Promise<Reply | string>

export const done = (data: unknown = 'ok'): Reply => ({ code: RES_CODE.SUCCESS, data })

export const NOT_FOUND: Reply = { code: RES_CODE.NOT_FOUND, data: '404 Not Found' }

/** Thrown by a route to send this answer in place of a success. */
export class Refusal extends Error {
  constructor(
    readonly code: RES_CODE,
    readonly data: string,
  ) {
    super(data)
  }
}
