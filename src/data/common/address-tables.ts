/**
 * The addresses of the maker's servers for each environment, before they are rewritten for the user's country and
 * server room; `api-config.ts` does that. The hosts stand in `config/settings.json`.
 */
import { settings } from '../../base/common/settings'

const { servers } = settings

/** The server environments. */
export enum HOST_ENUM {
  PROD_ENV = 'prod',
  PRE_ENV = 'pre',
  TEST_ENV = 'test',
}

/** The desktop build's server for each module, in place of the proxy path that the web build uses. */
export enum PROXY_ENUM {
  NOTE_PROXY = 'qbusiness',
  ALBUM_PROXY = 'qalbum',
  INFO_PROXY = 'qinfo',
  UPGRADE_PROXY = 'qupgrade',
}

export const {
  GATEWAY_SERVER_ENUM,
  FeelFreeTransUrl,
  PC_REDIRECT_URL,
  WEB_REDIRECT_URL,
  WEB_SITE_URL,
  WEB_SITE_SCREEN_URL,
  CALENDAR_API_URL,
  CLOUD_TRANS_URL,
  AI_TALK_URL,
  AI_TALK_REC_URL,
} = servers

/** @public */
export const CALENDAR_SCHEDULE_APPID = {
  TEST_APPID: '9b1e07c4a6d253f8e0b7c19a4d6f3e25',
  PRE_APPID: '9b1e07c4a6d253f8e0b7c19a4d6f3e25',
  PROD_APPID: '3f7a0c9e1b5d8264b1e3e7f91b4d6a80',
}

const { accountCommonUrl, webAccountCenterUrl } = servers

/** The account site, the same in every environment. The second brand's addresses follow from the rewritten ones. */
export const COMMON_CONFIG = {
  accountCommonUrl,
  loginUrl: `${accountCommonUrl}/#/login`,
  accountCenterUrl: `${accountCommonUrl}/#/personalCenter`,
  accountTokenShareUrl: `${accountCommonUrl}/thirdpart/productivity/transfer`,
  webClientId: 131,
  pcClientId: 222,
  webAccountCenterUrl,
  pexoLoginUrl: '',
  pexoAccountCenterUrl: '',
  pexoAccountTokenShareUrl: '',
  pexoWebAccountCenterUrl: '',
  pexoAccountCommonUrl: '',
}

export interface EnvironmentConfig {
  gatewayServer: string
  pcRedirectUrl: string
  webRedirectUrl: string
  webSiteUrl: string
  webScreenUrl: string
  calendarApiUrl: string
  calendarScheduleAppid: string
  cloudTransUrl: string
  /** The assistant's two services are bare host names. */
  aiTalkUrl: string
  aiTalkRecUrl: string
  feelFreeTransUrl: string
}

export const TEST_CONFIG: EnvironmentConfig = {
  gatewayServer: GATEWAY_SERVER_ENUM.TEST_GATEWAY_SERVER,
  pcRedirectUrl: PC_REDIRECT_URL.TEST_PC_REDIRECT_URL,
  webRedirectUrl: WEB_REDIRECT_URL.TEST_WEB_REDIRECT_URL,
  webSiteUrl: WEB_SITE_URL.TEST_WEB_SITE_URL,
  webScreenUrl: WEB_SITE_SCREEN_URL.TEST_WEB_SITE_SCREEN_URL,
  calendarApiUrl: CALENDAR_API_URL.TEST_WEB_SITE_MAP_URL,
  calendarScheduleAppid: CALENDAR_SCHEDULE_APPID.TEST_APPID,
  cloudTransUrl: CLOUD_TRANS_URL.TEST_CLOUD_TRANS_URL,
  aiTalkUrl: AI_TALK_URL.TEST_AI_TALK_URL,
  aiTalkRecUrl: AI_TALK_REC_URL.TEST_AI_TALK_REC_URL,
  feelFreeTransUrl: FeelFreeTransUrl.TEST_TRANS_URL,
}

export const PRE_CONFIG: EnvironmentConfig = {
  gatewayServer: GATEWAY_SERVER_ENUM.PRE_GATEWAY_SERVER,
  pcRedirectUrl: PC_REDIRECT_URL.PRE_PC_REDIRECT_URL,
  webRedirectUrl: WEB_REDIRECT_URL.PRE_WEB_REDIRECT_URL,
  webSiteUrl: WEB_SITE_URL.PRE_WEB_SITE_URL,
  webScreenUrl: WEB_SITE_SCREEN_URL.PRE_WEB_SITE_SCREEN_URL,
  calendarApiUrl: CALENDAR_API_URL.PRE_WEB_SITE_MAP_URL,
  calendarScheduleAppid: CALENDAR_SCHEDULE_APPID.PRE_APPID,
  // Cloud transfer has no pre-release service.
  cloudTransUrl: CLOUD_TRANS_URL.PROD_CLOUD_TRANS_URL,
  aiTalkUrl: AI_TALK_URL.PRE_AI_TALK_URL,
  aiTalkRecUrl: AI_TALK_REC_URL.PRE_AI_TALK_REC_URL,
  feelFreeTransUrl: FeelFreeTransUrl.PRE_TRANS_URL,
}

export const PROD_CONFIG: EnvironmentConfig = {
  gatewayServer: GATEWAY_SERVER_ENUM.PROD_GATEWAY_SERVER,
  pcRedirectUrl: PC_REDIRECT_URL.PROD_PC_REDIRECT_URL,
  webRedirectUrl: WEB_REDIRECT_URL.PROD_WEB_REDIRECT_URL,
  webSiteUrl: WEB_SITE_URL.EX_PROD_WEB_SITE_URL,
  webScreenUrl: WEB_SITE_SCREEN_URL.PROD_WEB_SITE_SCREEN_URL,
  calendarApiUrl: CALENDAR_API_URL.PROD_WEB_SITE_MAP_URL,
  calendarScheduleAppid: CALENDAR_SCHEDULE_APPID.PROD_APPID,
  cloudTransUrl: CLOUD_TRANS_URL.PROD_CLOUD_TRANS_URL,
  aiTalkUrl: AI_TALK_URL.PROD_AI_TALK_URL,
  aiTalkRecUrl: AI_TALK_REC_URL.PROD_AI_TALK_REC_URL,
  feelFreeTransUrl: FeelFreeTransUrl.PROD_TRANS_URL,
}
