import { createServer, type AddressInfo } from 'node:net'
import { expect, test, vi } from 'vitest'
import { answerCommand } from '@/platform/main/recorded-commands'
import { reachabilityOperations } from './reachability-operations'

vi.stubGlobal('__log', { info() {}, error() {} })

const ask = <D>(method: ((data: D, ...rest: never[]) => unknown) | undefined, data: D) =>
  new Promise<{ res: string }>((resolve) => {
    method!(data, resolve as never, undefined as never)
  })

test('whether a phone answers pings, and takes connections', async () => {
  const { getPing, getTtelnetIpPort } = reachabilityOperations
  const server = createServer().listen(0, '127.0.0.1')
  await new Promise((resolve) => server.once('listening', resolve))
  const { port } = server.address() as AddressInfo
  expect(await ask(getTtelnetIpPort, { ip: '127.0.0.1', port })).toEqual({ res: 'OK' })
  await new Promise((resolve) => server.close(resolve))
  for (const data of [
    { ip: '127.0.0.1', port },
    { ip: '127.0.0.1', port: 99_999 },
    { ip: 'localhost', port },
  ]) {
    expect(await ask(getTtelnetIpPort, data)).toEqual({ res: 'FAILED' })
  }

  const asked: string[] = []
  const restore = answerCommand('ping', (args) => {
    asked.push(args.at(-1)!)
    return args.at(-1) === '10.0.0.1' ? 'ok' : new Error('1')
  })
  expect(await ask(getPing, { ip: '10.0.0.1' })).toEqual({ res: 'OK' })
  expect(await ask(getPing, { ip: '10.0.0.2' })).toEqual({ res: 'FAILED' })
  expect(await ask(getPing, { ip: '-f' })).toEqual({ res: 'FAILED' })
  expect(asked).toEqual(['10.0.0.1', '10.0.0.2'])
  restore()
})
