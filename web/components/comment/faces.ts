export interface Face {
  title: string
  address: string
}

/** In the order of the picker: what a face is called in texts, and its file. */
const table = `
微笑 weixiao, 嘻嘻 xixi, 哈哈 haha, 可爱 keai, 可怜 kelian, 挖鼻 wabi, 吃惊 chijing,
害羞 haixiu, 挤眼 jiyan, 闭嘴 bizui, 鄙视 bishi, 爱你 aini, 泪 lei, 偷笑 touxiao, 亲亲 qinqin,
生病 shengbing, 太开心 taikaixin, 白眼 baiyan, 右哼哼 youhengheng, 左哼哼 zuohengheng, 嘘 xu,
衰 shuai, 吐 tu, 哈欠 haqian, 抱抱 baobao, 怒 nu, 疑问 yiwen, 馋嘴 chanzui, 拜拜 baibai,
思考 sikao, 汗 han, 困 kun, 睡 shui, 钱 qian, 失望 shiwang, 酷 ku, 色 se, 哼 heng,
鼓掌 guzhang, 晕 yun, 悲伤 beishang, 抓狂 zhuakuang, 黑线 heixian, 阴险 yinxian, 怒骂 numa,
互粉 hufen, 书呆子 shudaizi, 愤怒 fennu, 感冒 ganmao, 心 xin, 伤心 shangxin, 猪 zhu,
熊猫 xiongmao, 兔子 tuzi, 喔克 ok, 耶 ye, 棒棒 good, 不 no, 赞 zan, 来 lai, 弱 ruo,
草泥马 caonima, 神马 shenma, 囧 jiong, 浮云 fuyun, 给力 geili, 围观 weiguan, 威武 weiwu,
话筒 huatong, 蜡烛 lazhu, 蛋糕 dangao, 发红包 fahongbao
`

export const faces: readonly Face[] = table
  .trim()
  .split(/,\s+/)
  .map((entry) => entry.split(' '))
  .map(([title = '', file = '']) => ({ title, address: `img/face/${file}.gif` }))

const addresses = new Map(faces.map(({ title, address }) => [title, address]))

/** The picture of each face that a text names in square brackets, outside its tags. */
export function analyzeEmoji(text: string): string {
  return text.replace(/<[^>]*>|\[([\u4e00-\u9fa5]+)\]/g, (token, title?: string) => {
    const address = addresses.get(title ?? '')
    return address ? `<img class="iconimg" src="${address}" alt="${title}">` : token
  })
}
