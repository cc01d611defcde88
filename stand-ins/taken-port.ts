/** Ends a stand-in that runs by itself with a sentence when its port is taken, as by another start at the same time. */
export function endWhereTaken(error: Error): never {
  const { code, address, port } = error as NodeJS.ErrnoException & { address?: string; port?: number }
  if (code !== 'EADDRINUSE') throw error
  console.error(`Another program already listens at ${address}:${port}.`)
  process.exit(1)
}
