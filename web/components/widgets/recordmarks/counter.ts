import { computed, ref, watch, type Ref } from 'vue'
import { latest } from '@common/latest'
import type { Params } from '@common/operations'
import type { OpReply } from '@common/reply'
import { textOf } from '@/lib/format/text'
import { toast } from '@/lib/messages'
import { accepted, callOperation } from '@/lib/request/operation'
import { tellFailure } from '@/lib/tell-failure'
import { useMarkedRecord, type MarkedRecord, type MarkProps } from './mark'

interface CounterKind {
  /** As messages call it. */
  name: string
  read: string
  write: string
  /** The user is told when the count can't be read. */
  isLoud?: boolean
  /** Each record that is shown counts; otherwise only what the user does. */
  countsVisits?: boolean
}

export interface Counter extends MarkedRecord {
  count: Ref<number>
  target: Ref<string>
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
  const questions = latest()

  async function ask(name: string, more?: Params): Promise<void> {
    const run = questions.start()
    const key = keyid.value
    const request = { keyid: key, target: target.value, ...more }
    const reply = await callOperation<OpReply<{ count?: number | string }>>(name, request)
    if (key !== keyid.value) return
    const { result } = accepted(reply)
    if (!run.isStale()) count.value = Number(result?.count ?? 0)
  }

  const counter: Counter = {
    host,
    keyid,
    count,
    target,
    async getCount() {
      if (!keyid.value) return
      await ask(kind.read).catch(kind.isLoud ? tell : console.error)
    },
    async toggle_like(more) {
      if (!keyid.value) return toast.warning(`标识字段[${keyField()}]值不能为空`)
      await ask(kind.write, {
        ...more,
        usercode: host?.loginInfo.loginCode ?? '',
        username: host?.loginInfo.loginName ?? '',
      }).catch(tell)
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
    if (lack) toast.failure(`${kind.name}控件[${props.config.name ?? ''}]${lack}未设定`)
    // The record may be there before its control is.
    else if (keyid.value) visit()
    watch(keyid, () => {
      count.value = 0
      visit()
    })
  }
  return counter
}
