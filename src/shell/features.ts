/** The features of the main window's page. A new one is a folder with an `install.ts`, and a line in this list. */
import analyticsFeature from '@/analytics/install'
import { commonLog } from '@/base/common/log'
import { errorText } from '@/base/common/error-text'
import type { Feature } from '@/base/feature'
import calendar from '@/calendar/install'
import connection from '@/connection/install'
import editor from '@/editor-plugins/install'
import mirror from '@/mirror/install'
import notes from '@/notes/install'
import account from '@/screens/account/install'
import connectionScreens from '@/screens/connection/install'
import settings from '@/screens/settings/install'
import { useCommonStore } from '@/state/common-store'
import noteFiles from '@/state/note-files'
import sync from '@/sync/install'
import upgrade from '@/upgrade/install'

const analytics = analyticsFeature(() => useCommonStore().netStatus)

const features: Feature[] = [
  analytics,
  sync,
  noteFiles,
  connection,
  mirror,
  editor,
  calendar,
  notes,
  upgrade,
  connectionScreens,
  settings,
  account,
]

export const featureRoutes = features.flatMap(({ routes = [] }) => routes)
export const featureDialogs = features.flatMap(({ dialogs = [] }) => dialogs)

/** Runs one step of all features side by side. A feature that fails is logged and doesn't hold up the others. */
export async function runFeatures(step: 'prepare' | 'start') {
  const results = await Promise.allSettled(features.map(async (feature) => feature[step]?.()))
  for (const result of results) {
    if (result.status === 'rejected') commonLog(`A feature failed to ${step}: ${errorText(result.reason)}`, 'error')
  }
}
