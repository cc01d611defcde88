/** Joins the notes to the page. Only what listens is loaded at the start; the services come with their first use. */
import { NOTIFICATION_MESSAGE_ENUM } from '@/base/common/app-channels'
import { isWeb } from '@/base/common/build'
import { isLogin } from '@/base/common/user'
import type { Feature } from '@/base/feature'
import { on } from '@/platform/channels'
import type { SharedArticle } from './services/shared-article'
import type { RelayRecord } from './sync/relay'

declare global {
  /** For the reading app's pages: makes a note of an article, and resolves with its guid. */
  var createInfoNote: (article: SharedArticle) => Promise<string>
}

export default {
  async start() {
    globalThis.createInfoNote = async (article) => (await import('./services/info-note')).createInfoNote(article)
    const [flags, { noteNearFieldRelayInstance: relay }, { submsg }] = await Promise.all([
      import('./sync/sync-flags'),
      import('./sync/relay'),
      import('./documents/sync-messages'),
      import('./services/resource-lookups'),
    ])
    flags.listenNoteRecycleSync()
    flags.listenVireZuzaProgress()
    flags.listenNoteStartSync()
    submsg.register()
    on(NOTIFICATION_MESSAGE_ENUM.PREPARE_JUMP_MESSAGE, (record) => relay.prepareJump(record as RelayRecord))
    on(NOTIFICATION_MESSAGE_ENUM.JUMP_TO_NOTE_MESSAGE, (record) => relay.jumpToNote(record as RelayRecord))
    if (!isWeb && !isLogin()) await (await import('./sync/reminders')).calendarBatchBindInit()
  },
} satisfies Feature
