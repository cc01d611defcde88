/**
 * The Chinese lunar calendar, for the date pickers and for events that repeat by it: conversion in both directions, the
 * months of a lunar year, and the Chinese names. Covers the lunar years 1900 to 2100.
 */
import { LunarUtil, LunarYear, Solar, type LunarMonth } from 'lunar-typescript'

export interface SolarDate {
  year: number
  /** 1 to 12. */
  month: number
  day: number
}

export interface LunarDate {
  year: number
  /** 1 to 12; a leap month has the number of the month that it follows. */
  month: number
  day: number
  isLeap: boolean
}

/** Julian days are whole numbers at this hour. */
const NOON = 12

const monthsByYear = new Map<number, LunarMonth[]>()

/** The library works a year out astronomically, in about a millisecond, and itself remembers only the last one. */
function monthsOf(lunarYear: number): LunarMonth[] {
  if (!monthsByYear.has(lunarYear)) monthsByYear.set(lunarYear, LunarYear.fromYear(lunarYear).getMonthsInYear())
  return monthsByYear.get(lunarYear)!
}

// The library marks a leap month by a negative number.
const findMonth = (lunarYear: number, month: number, isLeap: boolean) =>
  monthsOf(lunarYear).find((each) => each.getMonth() === (isLeap ? -month : month))

export function solarToLunar({ year, month, day }: SolarDate): LunarDate {
  const julianDay = Solar.fromYmdHms(year, month, day, NOON, 0, 0).getJulianDay()
  const hasBegun = (each: LunarMonth) => each.getFirstJulianDay() <= julianDay
  const found = monthsOf(year).findLast(hasBegun) ?? monthsOf(year - 1).findLast(hasBegun)!
  return {
    year: found.getYear(),
    month: Math.abs(found.getMonth()),
    day: julianDay - found.getFirstJulianDay() + 1,
    isLeap: found.isLeap(),
  }
}

/** Undefined when the year has no such month or the month no such day. */
export function lunarToSolar({ year, month, day, isLeap }: LunarDate): SolarDate | undefined {
  const found = findMonth(year, month, isLeap)
  if (!found || day < 1 || day > found.getDayCount()) return undefined
  const solar = Solar.fromJulianDay(found.getFirstJulianDay() + day - 1)
  return { year: solar.getYear(), month: solar.getMonth(), day: solar.getDay() }
}

/** The month that has a leap month after it, or 0. */
export function leapMonthOf(lunarYear: number): number {
  const leapMonth = monthsOf(lunarYear).find((each) => each.isLeap())
  return Math.abs(leapMonth?.getMonth() ?? 0)
}

/** 29 or 30, or 0 when the year has no such month. */
export function daysOfLunarMonth(lunarYear: number, month: number, isLeap = false): number {
  return findMonth(lunarYear, month, isLeap)?.getDayCount() ?? 0
}

/** 2024 is "二〇二四". */
export function lunarYearName(year: number): string {
  return Array.from(String(year), (digit) => LunarUtil.NUMBER[Number(digit)]).join('')
}

/** 1 is "正月", a leap sixth month "闰六月". */
export function lunarMonthName(month: number, isLeap = false): string {
  return `${isLeap ? '闰' : ''}${LunarUtil.MONTH[month]}月`
}

/** 1 is "初一", 23 is "廿三". */
export function lunarDayName(day: number): string {
  return LunarUtil.DAY[day] ?? ''
}
