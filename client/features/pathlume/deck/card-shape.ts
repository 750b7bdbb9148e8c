/** The width of the cards in narrow windows, and of the buttons below. */
export const CARD_WIDTH = 'w-[min(clamp(23rem,(100dvh-19rem)*0.75,34rem),100%-2rem)]'
export const CARD_SHAPE = `aspect-3/4 max-h-[calc(100dvh-19rem)] min-h-92 ${CARD_WIDTH}`
