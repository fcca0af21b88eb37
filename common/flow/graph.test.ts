/*
 * Checks which nodes lie on a cycle, and what reading a stored graph adds or leaves alone.
 */
import { expect, test } from 'vitest'
import { nodesOnCycles, readGraph } from './graph'

/**
 * Each pair of letters is a link, so "ab bc" gives the nodes a, b and c, and "ff" a node linked to
 * itself.
 */
const graphOf = (links: string) => ({
  nodeList: [...new Set(links.replace(/\W/g, ''))].map((id) => ({
    id,
    width: 1,
    height: 1,
    coordinate: [0, 0] as [number, number],
    meta: {},
  })),
  linkList: links.split(' ').map((link, index) => ({
    id: String(index),
    startId: link.charAt(0),
    endId: link.charAt(1),
  })),
})

test.each([
  ['ab bc cd db de ef', 'bcd'],
  ['ab bc ca cd de ed ff', 'abcdef'],
  // What leads from one cycle to another lies on neither.
  ['ab ba bc cd de ed', 'abde'],
  ['ab ac bd cd', ''],
])('the links %s lead back to %s', (links, found) => {
  expect([...nodesOnCycles(graphOf(links))].sort().join('')).toBe(found)
})

test('a very long way is followed to its end', () => {
  // At this depth a recursive walk would run out of call stack.
  const count = 100_000
  const links = Array.from({ length: count }, (_, at) => ({
    startId: String(at),
    endId: String((at + 1) % count),
  }))
  expect(nodesOnCycles({ linkList: links }).size).toBe(count)
  // Without the link from 0 to 1 the ring is an open chain, so no node leads back to itself.
  expect(nodesOnCycles({ linkList: links.slice(1) }).size).toBe(0)
})

test('a stored graph keeps its unknown keys and gets what it lacks', () => {
  // The height stays a text as stored; only missing keys get defaults.
  expect(readGraph('{"height":"900","zoom":2,"nodeList":[{"id":"a","port":1}]}')).toEqual({
    width: 4000,
    height: '900',
    origin: [0, 0],
    zoom: 2,
    nodeList: [{ id: 'a', port: 1 }],
    linkList: [],
  })
})
