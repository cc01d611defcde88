/** Copies records to the two tools with which testers watch them: a query tool, and a page that frames this one. */
import { settings } from '@/base/common/settings'
import { log } from '../log'
import type { MergedReport, ReportRecord } from '../records'
import { state } from '../state'
import { FrameChannel } from './frame-channel'
import { request } from './request'

enum Link {
  UNTRIED,
  CONNECTING,
  FAILED,
  CONNECTED,
}

/** The first item finds out whether the tool is there. */
class VisualQuerySender {
  private firstSend = Link.UNTRIED
  private readonly waiting: MergedReport[] = []

  add(item: MergedReport) {
    if (this.firstSend === Link.UNTRIED) void this.connect(item)
    else if (this.firstSend === Link.CONNECTING) this.waiting.push(item)
    else if (this.firstSend === Link.CONNECTED) void post(item)
  }

  private async connect(item: MergedReport) {
    this.firstSend = Link.CONNECTING
    const outcome = await post(item)
    this.firstSend = outcome.isOk ? Link.CONNECTED : Link.FAILED
    if (!outcome.isOk) log.warn('[visualization error]可视化查询连接错误, 不使用可视化查询请忽略:', outcome.reason)
    for (const waiting of this.waiting.splice(0)) this.add(waiting)
  }
}

const post = (item: MergedReport) => request.postData(settings.analytics.queryToolUrl, 'POST', item)

const queryTool = new VisualQuerySender()
const frameChannel = new FrameChannel()

export function mirrorToVisualTools(record: ReportRecord) {
  const item = { ...record, tr: String(Date.now()), evts: [record.evts] }
  if (!state.isPrd) queryTool.add(item)
  frameChannel.add(item)
}
