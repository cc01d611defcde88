/** What the views show beside the dates: the weather forecast, and which days are worked or free out of turn. */
import axios from 'axios'
import { commonLog } from '@/base/common/log'
import { settings } from '@/base/common/settings'
import { ApiConfig } from '@/data/api-config'
import { workFreeFormat, type WorkFreeDays } from './common/holidays'

export interface Forecast {
  /** The weather service's own records. */
  daily: unknown[]
}

/** Undefined when the service has no forecast. */
export async function getWeatherList({ x, y }: { x: number; y: number }): Promise<Forecast | undefined> {
  commonLog(`[calendar][获取天气服务getWeatherList] 服务参数: [lon: ${x}] [lat: ${y}]`)
  const baseURL = ApiConfig.getInstance().currentRuntimeConfig.calendarApiUrl
  const reply = await axios.post<{ data?: Forecast }>('/api/pc/calendar/getWeather', { lon: x, lat: y }, { baseURL })
  const forecast = (reply.status === 200 && reply.data?.data) || undefined
  commonLog(
    `[calendar] getWeather:${forecast ? 'success' : 'error'} [天气服务data: ${JSON.stringify(forecast?.daily)}]`,
  )
  return forecast
}

/** An empty object when the service names no list. */
export async function getRestInfo(): Promise<Partial<WorkFreeDays>> {
  const baseURL = settings.servers.WORKDAY_SERVICE_URL
  const url = (await axios.get<{ data?: { url?: string } }>('/workday/getInfo', { baseURL })).data?.data?.url
  if (!url) return {}
  const list = await axios.get<string>(url, { headers: { Accept: 'application/xml' }, responseType: 'text' })
  commonLog(`[calendar][获取班休数据] 班休Data: ${list.status === 200 ? 'Success' : 'Failure'}`)
  return workFreeFormat(list.data)
}
