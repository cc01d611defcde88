/** Joins analytics to the main window's page. The client is loaded after the first screen, and only if the switch is on. */
import { APP_MESSAGE_ENUM } from '@/base/common/app-channels'
import { isWeb } from '@/base/common/build'
import type { Feature } from '@/base/feature'
import { getISMainWindow } from '@/base/page'
import { on } from '@/platform/channels'
import { startBatchBuriedPointReport } from './drain'
import { initTask } from './game-task'
import { buryPointDbErrorHandle, totalRepeatBuryPoint } from './report-queue-checks'

/** Before the first batch leaves the queue. */
const COUNT_REPEATS_AFTER_MS = 60_000

/** `isOnline` is injected because the store that knows it lies above this folder. */
export default function analytics(isOnline: () => boolean): Feature {
  return {
    start() {
      initTask()
      if (isWeb || !getISMainWindow()) return
      on(APP_MESSAGE_ENUM.POINT_DATABASE_ERROR, buryPointDbErrorHandle)
      setTimeout(totalRepeatBuryPoint, COUNT_REPEATS_AFTER_MS)
      const drain = () => startBatchBuriedPointReport(isOnline)
      drain()
      // Sent each time the main window is shown again.
      on(APP_MESSAGE_ENUM.EXPORT_BROLANE_REPORT, drain)
    },
  }
}
