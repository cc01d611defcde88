/**
 * The common database: the account logged in last, and the settings of each account. Pages call its operations by name
 * through the bridge, so none of them fails for want of a table: they log it and return an empty result.
 */
import { join } from 'node:path'
import { storedLogin } from '@/base/common/user'
import { deserializeJson, isJsonObject } from '@/base/common/json'
import { commonLog } from '@/base/common/log'
import { appPaths } from '@/platform/main/app-paths'
import { ownSecrets } from '@/platform/main/user-key'
import type { StoredUser } from '../common/account'
import type { AppInfo } from '../common/app-info'
import type { WriteResult } from '../common/write-result'
import { CommonDataBase } from './database-names'
import { CREATE_SETTINGS_TABLE } from './settings-table'
import { SqliteDatabase, type RowValues } from './sqlite-database'

const { DATA_BASE_NAME, USER_TABLE_NAME, CONFIG_TABLE_NAME } = CommonDataBase

/** The account id under which the module order is stored while nobody is logged in. */
const NO_ACCOUNT = 'v100000'

const USER_COLUMNS =
  'Id INTEGER PRIMARY KEY AUTOINCREMENT, nickName TEXT, smallAvatar TEXT, userId TEXT, openId TEXT, token TEXT, phone TEXT'

/** @public */
export const CommonDataBaseSql = {
  getCreateUserSql: () => `create TABLE if not exists ${USER_TABLE_NAME} (${USER_COLUMNS})`,
  getSelectUserSql: () => `select * from ${USER_TABLE_NAME} where openId = ?`,
  getClearUserSql() {
    commonLog('delete TABALE User')
    return `delete from ${USER_TABLE_NAME}`
  },
  getConfigSql: () => `select * from ${CONFIG_TABLE_NAME} where openId = ?`,
}

interface Account {
  openId?: string
}

const noUser = (): StoredUser => ({ openId: '', nickName: '', smallAvatar: '', token: '', phone: '' })

export class CommonDataBaseDao extends SqliteDatabase {
  private static instance: CommonDataBaseDao | undefined

  static getInstance(): CommonDataBaseDao {
    return (this.instance ??= new CommonDataBaseDao(DATA_BASE_NAME, true))
  }

  async getUserInfo({ openId }: Account): Promise<StoredUser> {
    try {
      const user = await this.get<StoredUser>(CommonDataBaseSql.getSelectUserSql(), [openId])
      return user ? { ...user, token: readToken(user.token) } : noUser()
    } catch (error) {
      commonLog(`getUserInfo:${error}`)
      if (String(error).includes('SQLITE_ERROR: no such table: User')) {
        commonLog('SQLITE_ERROR: no such table: User - createUserSql')
        this.run(CommonDataBaseSql.getCreateUserSql()).catch(() => {})
      }
      return noUser()
    }
  }

  /** Returns before the write is done; later reads still see it. */
  async setUserInfo({ nickName, smallAvatar, openId, token, phone }: Partial<StoredUser>): Promise<void> {
    const user = { nickName, smallAvatar, openId, token: ownSecrets.close(token ?? ''), phone }
    this.transaction(async () => {
      await this.run(CommonDataBaseSql.getCreateUserSql())
      if (await this.find(USER_TABLE_NAME, openId, 'openId')) {
        await this.update(USER_TABLE_NAME, user, 'openId')
      } else {
        await this.run(CommonDataBaseSql.getClearUserSql())
        await this.insert(USER_TABLE_NAME, user)
      }
    }).catch((error) => commonLog(`setUserInfo:${error}`))
  }

  async initUserTable(): Promise<void> {
    try {
      await this.run(CommonDataBaseSql.getCreateUserSql())
      await this.run(CommonDataBaseSql.getClearUserSql())
    } catch (error) {
      commonLog(`initUserTable ERROR:${error}`)
    }
  }

  /** Forgets every stored account. */
  async logOut(account?: Account): Promise<void> {
    commonLog(`clear user:${account?.openId}`)
    await this.initUserTable()
  }

  /** An account that has settings keeps them. */
  async initAppConfig(record: AppInfo = {}): Promise<WriteResult> {
    const row = { ...firstAppConfig(), ...record }
    this.ensureSettingsTable()
    try {
      return await this.transaction(async () => {
        const stored = await this.get(CommonDataBaseSql.getConfigSql(), [row.openId])
        return stored ? this.formatData([], 'SAVE_CODE') : await this.insert(CONFIG_TABLE_NAME, row)
      })
    } catch (error) {
      commonLog(`initAppConfig ERROR:${error}`)
      throw error
    }
  }

  async getAppConfig({ openId }: Account): Promise<AppInfo | undefined> {
    this.ensureSettingsTable()
    try {
      const row = await this.get<AppInfo>(CommonDataBaseSql.getConfigSql(), [openId])
      if (!row) return undefined
      commonLog(`getAppConfig database extData4:${row.extData4}`)
      const { noteEncryFolderOn = false, noteDefaulteFontSize = '14' } = furtherSettings(row.extData4)
      return { ...row, noteWordTotalOn: row.extData3 || '1', noteEncryFolderOn, noteDefaulteFontSize }
    } catch (error) {
      commonLog(`getAppConfig catch:${error}`)
      return undefined
    }
  }

  /** Returns before the write is done; later reads still see it. */
  async updateAppConfig(record: AppInfo & { ModuleSort?: string }): Promise<void> {
    const { noteWordTotalOn, noteEncryFolderOn, noteDefaulteFontSize, ...row } = record
    // A new account has no further settings yet. A record with only some other fields leaves them alone.
    if (row.extData4 || noteEncryFolderOn !== undefined || noteDefaulteFontSize !== undefined) {
      row.extData4 = JSON.stringify({ ...furtherSettings(row.extData4), noteEncryFolderOn, noteDefaulteFontSize })
    }
    if (noteWordTotalOn !== undefined) row.extData3 = noteWordTotalOn
    this.update(CONFIG_TABLE_NAME, row as RowValues, 'openId').catch((error) =>
      commonLog(`updateAppConfig catch:${error}`, 'error'),
    )
  }

  /** Goes into the file's queue ahead of the caller's own statement. `run` logs a failure. */
  private ensureSettingsTable() {
    this.run(CREATE_SETTINGS_TABLE).catch(() => {})
  }

  async getHomeFunSort(): Promise<string | undefined> {
    return (await this.getAppConfig({ openId: currentAccount() }))?.moduleSort
  }

  async saveHomeFunSort({ funSort }: { funSort: unknown }): Promise<void> {
    await this.updateAppConfig({ openId: currentAccount(), ModuleSort: JSON.stringify(funSort) })
  }
}

const currentAccount = () => storedLogin()?.openId || NO_ACCOUNT

function firstAppConfig(): AppInfo {
  return {
    openId: '',
    storageDir: join(appPaths.userData, 'data'),
    configDir: join(appPaths.userData, 'database'),
    albumSyncOn: 0,
    calendarSyncOn: 1,
    infoSyncOn: 1,
    vireZuzaOn: 1,
    notifyOn: 1,
    autoStartOn: 0,
    logOutMode: 0,
    updateOn: 1,
    noteSkipOn: 0,
    noteSortType: 0,
    noteIncomplete: 0,
    calendarWeekStartDate: 0,
    extData5: '12',
    timeZoneOn: 0,
    otherCalendar: 1,
    timeZoneType: 'Asia/Shanghai',
    daySchedule: 5,
  }
}

/** The settings in `extData4`. Malformed JSON counts as empty, so that the other settings stay usable. */
function furtherSettings(extData4: AppInfo['extData4'] | null): Partial<AppInfo> {
  if (!extData4) return {}
  if (isJsonObject(extData4)) return extData4
  try {
    return deserializeJson(extData4)
  } catch (error) {
    commonLog(`extData4 can't be read: ${error}`, 'error')
    return {}
  }
}

/** A token that can't be decrypted with this user's key counts as missing. */
function readToken(token: string | null): string {
  try {
    return token ? ownSecrets.open(token) : ''
  } catch {
    return ''
  }
}
