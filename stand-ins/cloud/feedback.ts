/** The feedback service: users' reports with their pictures, log archives and crash dumps. */
import { randomUUID } from 'node:crypto'
import type { CloudService, Routes } from './service.ts'

export class FeedbackService implements CloudService {
  readonly routes: Routes = {
    '/dict/single': () => [
      { id: 1, name: 'Connection' },
      { id: 2, name: 'Screen mirroring' },
    ],
    '/feedback/upload/pic': () => ({ id: randomUUID() }),
    '/feedback/add/new': () => ({ code: randomUUID().slice(0, 6), id: randomUUID() }),
    '/feedback/upload/log': () => undefined,
    '/feedback/upload/dump': () => undefined,
  }
}
