import { readDemoFile } from '../files'

interface Family {
  name: string
  category: string
  unit: string
  /** The price of the smallest variant; each further one costs a fifth more. */
  price: number
  specs: string[]
}

/** One product per family and size. Stocks differ, some lie below the safe stock and some are empty. */
export function rows() {
  return readDemoFile<Family[]>('families.json').flatMap((family, group) =>
    family.specs.map((spec, variant) => {
      const price = Math.round(family.price * 1.2 ** variant * 100) / 100
      return {
        ccode: `P${String(group + 1).padStart(2, '0')}${String(variant + 1).padStart(2, '0')}`,
        cname: family.name,
        cspec: spec,
        ccategory: family.category,
        cunit: family.unit,
        iprice: price,
        icost: Math.round(price * (62 + (group % 5) * 4)) / 100,
        istock: ((group * 37 + variant * 101) % 23) * 15,
        isafestock: 40,
        bactive: (group + variant * 7) % 29 === 28 ? 0 : 1,
      }
    }),
  )
}
