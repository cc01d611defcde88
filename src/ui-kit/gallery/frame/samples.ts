/** Contents that put a component under stress. */

/** 300 characters, some of them without a place to break. */
export const longText =
  'A name that somebody gave to a folder of holiday pictures, which then travelled through three phones and a tablet, ' +
  'IMG_20240229_235959_PANORAMA_HDR_EDITED_FINAL_FINAL_COPY_OF_COPY_2048x1536_without_any_blank_in_it.jpeg ' +
  'and has kept growing ever since, because nobody ever dared to shorten it again!!!'.padEnd(85, '.')

export const manyNumbers = Array.from({ length: 10_000 }, (_, index) => index + 1)
