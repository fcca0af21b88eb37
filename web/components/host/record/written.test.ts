/*
 * Checks which of two entries into one record may still write a field when their values arrive out
 * of order. The record is changed first, and `wrote` then tells the entry which fields it has
 * filled.
 */
import { expect, test } from 'vitest'
import { beginEntry, newMoment } from './written'

test('codes that are pasted beat the defaults of their new lines, whichever comes later', () => {
  const pasted = newMoment()
  const line = { product: 'P1', price: 5, unit: '' }
  const defaults = beginEntry(line)
  line.price = 6
  defaults.wrote(['price'], 'product')
  // Its moment was taken before the defaults began, yet it may replace them.
  const code = beginEntry(line, { moment: pasted })
  expect(['product', 'price'].every((field) => code.mayWrite(field))).toBe(true)
  line.product = 'P2'
  code.wrote(['product'])
  line.unit = 'box'
  code.wrote(['unit'])
  expect(['product', 'unit'].some((field) => defaults.mayWrite(field, 'product'))).toBe(false)
})

test('what follows from an entry is as old as the entry, however late it comes', () => {
  const record = { customer: 'C1', seller: '', phone: '' }
  const customer = beginEntry(record)
  customer.wrote(['customer'])
  const seller = beginEntry(record)
  seller.wrote(['seller'])
  record.phone = 'of the customer'
  customer.wrote(['phone'])
  // The phone came after the seller was entered but counts as old as the customer, so the seller
  // may replace it.
  expect([customer.mayWrite('seller'), seller.mayWrite('phone')]).toEqual([false, true])
  record.phone = 'of the seller'
  seller.wrote(['phone'])
  expect([customer.mayWrite('phone'), seller.mayWrite('phone')]).toEqual([false, true])
})
