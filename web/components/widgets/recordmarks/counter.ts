import { computed, ref, watch, type Ref } from 'vue'
import { latest } from '@common/latest'
import type { Params } from '@common/operations'
import { say } from '@common/sentence'
import { textOf } from '@/lib/format/text'
import { toast } from '@/lib/messages'
import { certain } from '@/lib/request/earlier-answer'
import { failureText, TransportError } from '@/lib/request/failure'
import { accepted, callOperation } from '@/lib/request/operation'
import { tellFailure } from '@/lib/tell-failure'
import { useMarkedRecord, type MarkedRecord, type MarkProps } from './mark'

interface CounterKind {
  /** As messages call it. */
  name: string
  read: 'sysrun_getmystore' | 'sysrun_supportcount' | 'sysrun_getcount'
  write: 'sysrun_savemystore' | 'sysrun_support' | 'sysrun_savecount'
  /** The user is told when the count can't be read. */
  isLoud?: boolean
  /** The number is 1 or 0, and the user changes it to the other one. */
  isSwitch?: boolean
  /** Each record that is shown counts; otherwise only what the user does. */
  countsVisits?: boolean
}

export interface Counter extends MarkedRecord {
  count: Ref<number>
  target: Ref<string>
  /** Why the number is not known. */
  fault: Ref<string>
  getCount(): Promise<void>
  toggle_like(more?: Params): Promise<void>
}

const tell = (error: unknown) => tellFailure(error, 'failure')

/** A number that the server keeps for a record, told apart by the record's kind and key. */
export function useCounter(props: Readonly<MarkProps>, kind: CounterKind): Counter {
  const setting = (name: string) => textOf(props.config.options?.[name])
  const keyField = () => setting('keyfield')
  const target = computed(() => setting('vouchtype'))
  const { host, keyid } = useMarkedRecord(props, keyField)
  const count = ref(0)
  const fault = ref('')
  const questions = latest()

  async function ask(name: CounterKind['read' | 'write'], more?: Params): Promise<void> {
    const run = questions.start()
    const key = keyid.value
    const request = { keyid: key, target: target.value, ...more }
    const asked = callOperation(name, request)
    const reply = await (name === kind.write ? certain(asked) : asked)
    if (key !== keyid.value) return
    const { result } = accepted(reply)
    if (run.isStale()) return
    count.value = Number(result?.count ?? 0)
    fault.value = ''
  }

  /** When nobody can say whether it was done, the number is read anew. That of a switch tells it. */
  async function write(more: Params): Promise<void> {
    const wanted = kind.isSwitch ? Number(!count.value) : undefined
    try {
      await ask(kind.write, { ...more, ...(wanted !== undefined && { count: String(wanted) }) })
    } catch (error) {
      if (error instanceof TransportError) await ask(kind.read).catch(console.error)
      if (count.value !== wanted) throw error
    }
  }

  const counter: Counter = {
    host,
    keyid,
    count,
    target,
    fault,
    async getCount() {
      const key = keyid.value
      if (!key) return
      await ask(kind.read).catch((error: unknown) => {
        if (error instanceof TransportError && key === keyid.value) fault.value = failureText(error)
        if (kind.isLoud) tell(error)
        else console.error(error)
      })
    },
    async toggle_like(more) {
      if (!keyid.value) return toast.warning(say`标识字段[${keyField()}]值不能为空`)
      const { loginCode: usercode = '', loginName: username = '' } = host?.loginInfo ?? {}
      await write({ ...more, usercode, username }).catch(tell)
    },
  }

  function visit(): void {
    const { logtype } = props.config
    // A record that is still being written has no visitors.
    if (kind.countsVisits && keyid.value && (logtype === 'write' || logtype === 'count'))
      void counter.toggle_like({ logtype })
    void counter.getCount()
  }

  if (!props.bdev) {
    const lack = !keyField() ? '标识字段' : !target.value ? '类型名称' : ''
    if (lack) toast.failure(say`${kind.name}控件[${props.config.name ?? ''}]${lack}未设定`)
    // The record may be there before its control is.
    else if (keyid.value) visit()
    watch(keyid, () => {
      count.value = 0
      fault.value = ''
      visit()
    })
  }
  return counter
}
