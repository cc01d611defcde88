/** What the web build calls the browser it runs in. */
export enum BrowserEnum {
  IE = 'IE',
  CHROME = 'chrome',
  FIREFOX = 'firefox',
  OPERA = 'opera',
  SAFARI = 'safari',
  EDG = 'edg',
  QQBROWSER = 'qqbrowser',
  WEIXINBROWSER = 'weixinbrowser',
}
