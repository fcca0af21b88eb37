/*
 * Checks that functions sent through serialize still run on the other side. The helper compile
 * plays the phone app: it turns the "$fun$" text back into a function of app and data, which the
 * tests then call with a fake kit and page.
 */
import { expect, test, vi } from 'vitest'
import { appCalls, serialize } from './bridge'

/** Reads a call as the phone app does. */
function compile(message: string): (this: unknown, app: unknown, data: unknown) => unknown {
  const { call } = JSON.parse(message) as { call: string }
  // A plain function arrives as "$fun$ ()", with the space of its source; wrapped calls and
  // appCalls have "$fun$()".
  const text = call.replace('$fun$ ()', 'function (app,data)').replace('$fun$()', 'function (app,data)')
  // Code built by Function sees only globals and its own parameters, so a call can't lean on
  // variables of this test.
  return Reflect.construct(Function, [`return ${text}`])()
}

/**
 * Declared for the type checker alone; at run time both names must come from the rebuilt
 * function's head.
 */
declare const app: { open(data: unknown): unknown }
declare const data: unknown

test.each<[string, (...values: never[]) => unknown]>([
  [
    'function',
    function () {
      return app.open(data)
    },
  ],
  [
    'named function',
    function call() {
      return app.open(data)
    },
  ],
  ['arrow', () => app.open(data)],
  ['arrow with parameters', (kit: typeof app, file: unknown) => kit.open(file)],
  [
    'method',
    {
      call() {
        return app.open(data)
      },
    }.call,
  ],
  [
    'async method',
    {
      async call() {
        return app.open(data)
      },
    }.call,
  ],
])('a call written as %s arrives usable', async (_spelling, call) => {
  const open = vi.fn((file: unknown) => `opened ${file}`)
  // The await lets the async method share this expectation with the spellings that return at once.
  expect(await compile(serialize({ type: 'any', call }))({ open }, 'a.pdf')).toBe('opened a.pdf')
})

test('only the first "function" of a plain function is replaced, at any depth', () => {
  const call = function () {
    return 'function'
  }
  const sent = JSON.parse(serialize({ data: { call } }))
  expect(sent.data.call).toBe('$fun$' + String(call).slice('function'.length))
})

// Here done collects what the calls do, in order. The entry for none adds nothing, and approved,
// given no data, falls back to its own text.
test('the built-in calls do their work with the kit and the page of the phone app', () => {
  const done: unknown[] = []
  const kit = {
    downloadFile: ({ url, success }: { url: string; success: (file: object) => void }) =>
      success({ tempFilePath: `tmp/${url}` }),
    openDocument: (document: object) => done.push(document),
    $emit: (event: string) => done.push(event),
    navigateBack: () => done.push('back'),
  }
  const page = { msg: (...toast: unknown[]) => done.push(toast) }
  compile(serialize({ call: appCalls.openDocument })).call(page, kit, 'a.pdf')
  compile(serialize({ call: appCalls.approved })).call(page, kit, undefined)
  compile(serialize({ call: appCalls.reloadTasks })).call(page, kit, undefined)
  compile(serialize({ call: appCalls.none })).call(page, kit, undefined)
  expect(done).toEqual([
    { filePath: 'tmp/a.pdf', showMenu: true },
    'refreshdbbyvery',
    'back',
    ['审批处理完毕', '1'],
    'refreshdbbyvery',
  ])
})
