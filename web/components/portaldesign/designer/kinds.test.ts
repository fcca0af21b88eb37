// @vitest-environment happy-dom
import '@/lib/test-page'
import '@/components/host/testing'
import { beforeEach, expect, test, vi } from 'vitest'
import { createDesigner } from '@/components/designer/core/create-designer'
import type { DesignerKind } from '@/components/designer/core/kind'
import { callOperation } from '@/lib/request/operation'
import { pageDesigner, partDesigner } from './kinds'

vi.mock('@/lib/messages')
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original<object>()),
  callOperation: vi.fn(),
}))
beforeEach(() => vi.clearAllMocks())

/** Opens what the server answers, saves it as it is, and gives what was sent. */
async function sentAfter(kind: DesignerKind, result: unknown, press?: 'selForm') {
  // Loading yields the given result with stamp 3, and any other operation succeeds with an empty
  // one. The stamp must come back in the save.
  vi.mocked(callOperation).mockImplementation(async (name) =>
    name === kind.storage.load ? { bsuc: true, result, stamp: '3' } : { bsuc: true, result: {} },
  )
  const designer = createDesigner(kind, 'board')
  await designer.openDesign()
  if (press) designer[press]()
  await designer.Jsonclick()
  designer.scope.stop()
  // Takes the last save among the recorded calls. Had none been sent, the parsing below would
  // throw and fail the test.
  const [, sent] =
    vi
      .mocked(callOperation)
      .mock.calls.filter(([name]) => name === kind.storage.save)
      .at(-1) ?? []
  // The design travels as JSON text, so it is parsed to compare contents and not spelling.
  return { ...sent, formctl: JSON.parse(String(sent?.formctl)) as unknown }
}

/**
 * The watermark a page must gain when its stored form has none.
 */
const water = { show: false, fontsize: '16px', width: 100, height: 60, text: '防伪水印' }
const form = { type: 'form', labelWidth: '100px', uiSize: 'small', labelPosition: 'left', headChange: '' }
/**
 * The fields odd and more must return exactly as stored, null and nested list included.
 */
const design = { form: { odd: [1] }, list: [{ type: 'text', odd: null }], more: true }

const tries = { newid: expect.any(String) as string, attempt: 1 }

// Empty text and null both become an empty list, while anything else goes back letter for letter,
// even when it can't be parsed.
test.each([
  ['nothing', '', '[]'],
  ['null', 'null', '[]'],
  ['rows that no button has', '[{"target":"gone"}]', '[{"target":"gone"}]'],
  ['a text that nobody can read', '{oops', '{oops'],
])(
  'a page gains its watermark, and its button states go back as they came: %s',
  async (_, btnstatus, states) => {
    expect(await sentAfter(pageDesigner, { formcontrols: JSON.stringify(design), btnstatus })).toEqual({
      formid: 'board',
      formtype: 'data',
      formctl: { ...design, form: { odd: [1], water } },
      btnstatus: states,
      stamp: '3',
      ...tries,
    })
  },
)

// A page's answer holds formcontrols and btnstatus, whereas a part's answer is the design text
// itself. Without the tool the stored form gains nothing, not even a watermark. An empty answer
// yields an empty list with the default form.
test('a part travels as its design alone, and becomes "ispart" by its tool only', async () => {
  const stored = { formid: 'board', stamp: '3', ...tries }
  expect(await sentAfter(partDesigner, JSON.stringify(design))).toEqual({ ...stored, formctl: design })
  expect(await sentAfter(partDesigner, JSON.stringify(design), 'selForm')).toMatchObject({
    formctl: { form: { odd: [1], water: {}, headChange: '', ispart: true } },
  })
  expect(await sentAfter(partDesigner, '')).toEqual({
    ...stored,
    formctl: { list: [], form: { water: {}, ...form } },
  })
})
