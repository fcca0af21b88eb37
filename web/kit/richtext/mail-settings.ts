/*
 * Sets what the toolbar of the mail editor offers and the texts that its lists for size, header
 * and font show. The keys of `fonts` serve as the toolbar's values and, with their names, as the
 * texts. Sizes and headers are written out in both places, so a change to one needs the other.
 */
import type { editorOption } from './settings'

const fonts = {
  'SimHei, Heiti SC, sans-serif': '黑体',
  'SimSun, Songti SC, serif': '宋体',
  'KaiTi, Kaiti SC, serif': '楷体',
  'LiSu, Baoli SC, serif': '隶书',
  'Arial, sans-serif': 'Arial',
  monospace: '等宽字体',
}

/** What stands in the lists of the toolbar, by format and value. */
export const choiceTexts: Readonly<Record<string, Readonly<Record<string, string>>>> = {
  size: { '': '标准', '10px': '小', '18px': '大', '32px': '特大' },
  header: { '': '正文', 1: '标题1', 2: '标题2', 3: '标题3', 4: '标题4', 5: '标题5', 6: '标题6' },
  font: { '': '默认字体', ...fonts },
}

export function mailEditorOption(): ReturnType<typeof editorOption> {
  // `false` in a list is the choice without a format, whose text stands under the empty key.
  return {
    theme: 'snow',
    modules: {
      toolbar: [
        ['bold', 'italic', 'underline', 'strike'],
        ['blockquote', 'code-block'],
        [{ header: 1 }, { header: 2 }],
        [{ list: 'ordered' }, { list: 'bullet' }],
        [{ script: 'sub' }, { script: 'super' }],
        [{ indent: '-1' }, { indent: '+1' }],
        [{ direction: 'rtl' }],
        [{ size: ['10px', false, '18px', '32px'] }],
        [{ header: [1, 2, 3, 4, 5, 6, false] }],
        [{ color: [] }, { background: [] }],
        [{ font: [false, ...Object.keys(fonts)] }],
        [{ align: [] }],
        ['clean'],
        ['image'],
      ],
      history: { delay: 1000, maxStack: 50, userOnly: false },
      resize: { showSize: true },
    },
  }
}
