import cap from '../../assets/merch/cap.png'
import hoodie from '../../assets/merch/hoodie.png'
import tee from '../../assets/merch/tee.png'
import { useConfig } from '../../core/config.ts'

export interface MerchProduct {
  readonly key: 'tee' | 'hoodie' | 'cap'
  readonly image: string
  /** In US dollars; null isn't shown. */
  readonly price: number | null
  /** Its own page; null leads to the shop. */
  readonly url: string | null
}

const products: readonly MerchProduct[] = [
  { key: 'tee', image: tee, price: null, url: null },
  { key: 'hoodie', image: hoodie, price: null, url: null },
  { key: 'cap', image: cap, price: null, url: null },
]

export const merchShop = {
  products,
  /** Empty where there is no shop; nothing of it shows then. */
  get url() {
    return useConfig().links.merchShop
  },
}

export const merchProductLink = ({ url }: MerchProduct) => url || merchShop.url

/** In the player's own way of writing amounts. */
export const merchPrice = ({ price }: MerchProduct): string | null =>
  price === null ? null : new Intl.NumberFormat(undefined, { style: 'currency', currency: 'USD' }).format(price)
