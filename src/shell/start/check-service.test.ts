/*
 * Runs the service check against a fake shell that answers whether a service runs and records the
 * bridge calls. One stopped service is enough for a single repair, and during an update nothing is
 * repaired even with both stopped.
 */
import { expect, test } from 'vitest'
import { UPGRADE_STATUS_ENUM } from '@/base/common/app-vocabulary'
import { connectShell } from '@/platform/channels'
import { useCommonStore } from '@/state/common-store'
import { checkService } from './check-service'

test.each([
  { stopped: [], isUpdating: false, calls: [] },
  { stopped: ['DunmereService'], isUpdating: false, calls: ['repairWinService'] },
  { stopped: ['quorSyncService'], isUpdating: false, calls: ['repairWinService'] },
  { stopped: ['DunmereService', 'quorSyncService'], isUpdating: true, calls: [] },
])('with $stopped stopped, updating $isUpdating, the check calls $calls', async ({ stopped, isUpdating, calls }) => {
  const called: string[] = []
  let toPage: (text: string) => void
  connectShell({
    post(text) {
      const { request, args } = JSON.parse(text)
      // A message with a `request` waits for an answer under the same number or name; here it is
      // true unless the service is listed as stopped. Messages without one are bridge calls.
      if (request) toPage(JSON.stringify({ request, answer: !stopped.some((name) => name === args[0]) }))
      else called.push(args[0].bridgeName)
    },
    receive: (listener) => void (toPage = listener),
    ask: () => '{}',
  })
  if (isUpdating) useCommonStore().SET_UPGRADE_STATUS(UPGRADE_STATUS_ENUM.PROCESS)

  await checkService()
  expect(called).toEqual(calls)
})
