/** `CarouselItem`: one slide of a `Carousel`, which finds its slides by the kit's own component. */
export { ElCarouselItem as CarouselItem } from 'element-plus/es/components/carousel/index.mjs'
