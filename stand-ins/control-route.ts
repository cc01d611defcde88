/** Lets a person or a test change a stand-in that runs by itself: its commands, called over HTTP on this machine. */
import { createServer } from 'node:http'

export type Commands = Record<string, (...args: string[]) => unknown>

export async function openControl(host: string, port: number, commands: Commands) {
  const server = createServer((request, response) => {
    const chunks: Buffer[] = []
    request.on('data', (chunk: Buffer) => chunks.push(chunk))
    request.on('end', async () => {
      try {
        const [name = '', ...args] = JSON.parse(Buffer.concat(chunks).toString()) as string[]
        const command = Object.hasOwn(commands, name) ? commands[name] : undefined
        if (!command) throw new Error(`Commands: ${Object.keys(commands).join(', ')}`)
        const result = await command(...args)
        response.end(result === undefined ? 'done' : JSON.stringify(result, undefined, 2))
      } catch (error) {
        response.writeHead(400).end((error as Error).message)
      }
    })
  })
  await new Promise<void>((resolve, reject) => server.once('error', reject).listen(port, host, resolve))
  return server
}
