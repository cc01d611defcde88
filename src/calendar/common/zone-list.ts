/** The time zones that the user can choose from, sorted by the pinyin of their Chinese city names. */
import { DateTime } from 'luxon'
import table from './zone-table.json' with { type: 'json' }

export interface ZoneRow {
  country: string
  countryCode: string
  cityTimeZone: string
  timeZoneID: string
  /** Both hold the zone's present offset, such as "GMT+09:00". */
  winterTime: string
  summerTime: string
  /** The same as `timeZoneID`. */
  id: string
  pinyin: string
}

type StoredRow = [country: string, countryCode: string, city: string, id: string, offset: string, pinyin: string]

const zoneTable = (table as StoredRow[]).map(([country, countryCode, cityTimeZone, id, offset, pinyin]): ZoneRow => ({
  country,
  countryCode,
  cityTimeZone,
  timeZoneID: id,
  winterTime: offset,
  summerTime: offset,
  id,
  pinyin,
}))

/** A zone that this computer doesn't know keeps the offset in the table. */
function withPresentOffset(row: ZoneRow): ZoneRow {
  const there = DateTime.now().setZone(row.timeZoneID)
  if (there.isValid) row.winterTime = row.summerTime = `GMT${there.toFormat('ZZ')}`
  return row
}

export const getZoneList = () => zoneTable.map(withPresentOffset)

/** Much quicker than the whole list, whose first call loads the rules of every zone. */
export function findZone(id: string | undefined): ZoneRow | undefined {
  const row = zoneTable.find((each) => each.id === id)
  return row && withPresentOffset(row)
}

/** The entries of the choice list, such as 东京/(GMT+09:00). */
export function getZoneListData() {
  return getZoneList().map(({ id, timeZoneID, cityTimeZone, summerTime }) => ({
    value: id,
    timeZoneID,
    label: cityTimeZone ? `${cityTimeZone}/(${summerTime})` : summerTime,
  }))
}
