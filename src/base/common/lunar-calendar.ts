/**
 * The Chinese lunar calendar, for the date pickers and for events that repeat by it: conversion in both directions, the
 * months of a lunar year, and the Chinese names. Covers the lunar years 1900 to 2100.
 */
import { Lunar, LunarMonth, LunarUtil, LunarYear, Solar } from 'lunar-typescript'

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

export function solarToLunar({ year, month, day }: SolarDate): LunarDate {
  const lunar = Solar.fromYmd(year, month, day).getLunar()
  const lunarMonth = lunar.getMonth()
  return { year: lunar.getYear(), month: Math.abs(lunarMonth), day: lunar.getDay(), isLeap: lunarMonth < 0 }
}

/** Undefined when the year has no such month or the month no such day. */
export function lunarToSolar({ year, month, day, isLeap }: LunarDate): SolarDate | undefined {
  if (day < 1 || day > daysOfLunarMonth(year, month, isLeap)) return undefined
  const solar = Lunar.fromYmd(year, signed(month, isLeap), day).getSolar()
  return { year: solar.getYear(), month: solar.getMonth(), day: solar.getDay() }
}

/** The month that has a leap month after it, or 0. */
export function leapMonthOf(lunarYear: number): number {
  return LunarYear.fromYear(lunarYear).getLeapMonth()
}

/** 29 or 30, or 0 when the year has no such month. */
export function daysOfLunarMonth(lunarYear: number, month: number, isLeap = false): number {
  return LunarMonth.fromYm(lunarYear, signed(month, isLeap))?.getDayCount() ?? 0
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

// The library marks a leap month by a negative number.
const signed = (month: number, isLeap: boolean) => (isLeap ? -month : month)
