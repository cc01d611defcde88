/** Who delivers analytics events. Until one is handed in, none leaves the computer. */
import type { ReportRow } from '@/base/common/service-bridge'
import type { AnalyticsEvent } from './entry-points'

export interface AnalyticsClient {
  send(event: Required<AnalyticsEvent>): void
  /** Takes over events of the report queue. */
  batchReport(rows: ReportRow[]): void
}

export let analyticsClient: AnalyticsClient | undefined

export function useAnalyticsClient(client: AnalyticsClient) {
  analyticsClient = client
}
