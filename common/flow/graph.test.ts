import { expect, test } from 'vitest'
import { liesOnCycle, readGraph } from './graph'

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

test('ways are followed once, also where they lead in a circle', () => {
  const graph = graphOf('ab bc cd db de ef')
  expect('abcdef'.split('').filter((id) => liesOnCycle(graph, id))).toEqual(['b', 'c', 'd'])
})

test('a stored graph keeps its unknown keys and gets what it lacks', () => {
  expect(readGraph('{"height":"900","zoom":2,"nodeList":[{"id":"a","port":1}]}')).toEqual({
    width: 4000,
    height: '900',
    origin: [0, 0],
    zoom: 2,
    nodeList: [{ id: 'a', port: 1 }],
    linkList: [],
  })
})
