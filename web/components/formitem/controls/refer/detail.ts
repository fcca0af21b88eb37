/*
 * Opens the form that shows the record behind a reference. It first checks that the design names a
 * form and a way to find the record, then gathers the opening parameters from a field, from a
 * script expression or from both, and hands them to the host's dialog. Faults in the design are
 * told as warnings.
 */
import { asText } from '@common/heard'
import { say } from '@common/sentence'
import { withUnit } from '@/kit/design-values'
import { toast } from '@/lib/messages'
import { compileScript } from '@/lib/scripts/compile'
import { tellFailure } from '@/lib/tell-failure'
import type { OpeningParameters } from '@/components/host'
import { isBlank, optionsOf, textOf, type FormItem } from '../../item/item'

/** Shows the record that a reference stands for in its own form. */
export function openDetail(item: FormItem): void {
  const { config, form } = item
  const { referviewformid, reflinkfield, linkpara, linkfullscreen, linkwidth, linkheight } = optionsOf(config)
  if (isBlank(referviewformid)) return toast.warning('参照关联窗体未设定')
  if (isBlank(reflinkfield) && isBlank(linkpara)) {
    return toast.warning('参照关联字段和联查窗体参数至少设定一个')
  }
  const keyvalue = isBlank(reflinkfield) ? undefined : form.data[textOf(reflinkfield)]
  // A linked field that is empty means there is no record to show, so nothing opens and nothing is
  // told.
  if (!isBlank(reflinkfield) && isBlank(keyvalue)) return
  try {
    // `keyvalue` is spread last and so wins over one that the expression returns.
    const formpara = {
      ...openingParameters(item, textOf(linkpara)),
      ...(!isBlank(reflinkfield) && { keyvalue }),
    }
    form.showDialog({
      id: 'refer_view',
      name: textOf(referviewformid),
      title: asText(say`${textOf(config.title)}-详情`),
      fullscreen: linkfullscreen === true,
      reload: true,
      width: withUnit(linkwidth) || '70%',
      height: withUnit(linkheight) || '600px',
      src: '',
      formpara,
    })
  } catch (error) {
    console.error(error)
    tellFailure(error)
  }
}

/** The design's expression of a record. */
function openingParameters(item: FormItem, expression: string): OpeningParameters {
  if (!expression) return {}
  // Errors are thrown on to `openDetail`, which tells them and opens no dialog.
  const rethrow = (error: unknown) => {
    throw error
  }
  const script = compileScript({
    owner: item.config.name ?? '',
    name: 'linkpara',
    body: `return (${expression})`,
    host: item,
    onCompileError: rethrow,
    onError: rethrow,
  })
  // An expression that gives `undefined` becomes an empty object.
  return { ...(script?.() as OpeningParameters | undefined) }
}
