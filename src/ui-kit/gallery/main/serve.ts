/** `npm run gallery`: serves the gallery and opens it; a change of a component shows at once. */
import { createServer } from 'vite'
import { galleryConfig } from './vite-config.ts'

const server = await createServer(galleryConfig())
await server.listen()
server.printUrls()
