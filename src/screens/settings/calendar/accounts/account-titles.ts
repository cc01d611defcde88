/** How an account is named and pictured, by its provider. */
import type { NewAccount } from '@/calendar/outside/common/records'

/** An account without a `label` is listed by its mail address alone. */
const PROVIDERS: Record<string, { headline: string; label?: string; icon: string } | undefined> = {
  exchange: { headline: 'Exchange', icon: 'mail' },
  google: { headline: 'Google', icon: 'mail' },
  dingtalk: { headline: '钉钉', label: '钉钉日程', icon: 'chat' },
  icloud: { headline: 'iCloud', label: 'iCloud', icon: 'cloud' },
  feishu: { headline: '飞书', label: '飞书', icon: 'chat' },
}
const ANY_SERVER = { headline: 'CalDAV', label: 'CalDAV账号', icon: 'link' }

const providerOf = (source: string) => PROVIDERS[source] ?? ANY_SERVER

export const getHeadline = (source: string) => providerOf(source).headline
export const getIcon = (source: string) => providerOf(source).icon

export function getTitle({ source, account }: NewAccount): string {
  const { label } = providerOf(source)
  return label ? `${label}（${account}）` : account
}
