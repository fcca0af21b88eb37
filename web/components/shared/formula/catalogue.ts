import type { PlatformFunction } from '@common/wire/designing'

/** What a click in the formula editor can insert, apart from the caller's own fields and parameters. */
export interface FunctionEntry {
  name: string
  des?: string
  demo?: string
  /** Symbols and their meanings, shown as a table below the example. */
  symbols?: readonly (readonly [symbol: string, meaning: string])[]
}

export const formulaclass: readonly { name: string; items: readonly FunctionEntry[] }[] = [
  {
    name: '字符串函数',
    items: [
      { name: '.charAt', des: '返回指定位置的字符', demo: "str.charAt('a')" },
      { name: '.indexOf', des: '返回某个指定的字符串值在字符串中首次出现的位置' },
      { name: '.lastIndexOf', des: '返回某个指定的字符串值在字符串中最后一次出现的位置' },
      {
        name: '.slice',
        des: '提取字符串的某个部分，参数1：开始位置的索引（包含了开始位置），参数2：结束位置的索引（不包含结束位置）',
      },
      { name: '.substring', des: '返回的子串包括 开始 处的字符，但不包括 结束 处的字符' },
      { name: '.substr', des: '字符串中抽取从 开始 下标开始的指定数目的字符' },
      { name: '.split', des: '把一个字符串分割成字符串数组' },
      { name: '.toUpperCase', des: '转为大写' },
      { name: '.toLowerCase', des: '转为小写' },
    ],
  },
  {
    name: '数字函数',
    items: [
      { name: 'Math.ceil(x)', des: '向上取整计算，它返回的是大于或等于函数参数，并且与之最接近的整数' },
      { name: 'Math.floor(x)', des: '向下取整计算，它返回的是小于或等于函数参数，并且与之最接近的整数' },
      { name: 'Math.round(x)', des: '把一个数字舍入为最接近的整数' },
      { name: 'Math.random()', des: '返回介于 0 ~ 1 之间的一个随机数' },
    ],
  },
  {
    name: 'JSON函数',
    items: [
      { name: 'JSON.stringify()', des: '对象转字符串' },
      { name: 'JSON.parse()', des: '字符串转对象' },
    ],
  },
  {
    name: '日期函数',
    items: [
      {
        name: 'zolva.DateAdd',
        des: '返回日期加减天数之后得新日期字符串',
        demo: "zolva.DateAdd('2023-01-01',2)",
      },
      { name: 'zolva.GetServerDate', des: '返回服务器当前日期', demo: 'zolva.GetServerDate()' },
      { name: 'zolva.Year', des: '返回日期的年度部分', demo: "zolva.Year('2023-01-01')" },
      { name: 'zolva.Month', des: '返回日期的月度部分', demo: "zolva.Month('2023-01-01')" },
      { name: 'zolva.Day', des: '返回日期的日部分', demo: "zolva.Day('2023-01-01')" },
      {
        name: 'zolva.DateFormat',
        demo: "返回格式化日期 zolva.DateFormat('2023-01-01','YYYY/MM/dd')",
        symbols: [
          ['yy', '年份后两位'],
          ['yyyy', '4位年份'],
          ['MM', '两位月份；单数月份前面用0填充'],
          ['dd', '日数'],
          ['ddd', '周几'],
          ['dddd', '星期几'],
          ['hh', '12小时制的小时数'],
          ['HH', '24小时制的小时数'],
          ['mm', '分钟数'],
          ['ss', '秒数'],
          ['ff', '毫秒数前2位'],
          ['fff', '毫秒数前3位'],
          ['ffff', '毫秒数前4位'],
        ],
      },
    ],
  },
  {
    name: '数组函数',
    items: [
      { name: 'Array.isArray', des: '确定传递的输入是否为数组', demo: 'Array.isArray(arr)' },
      { name: '.forEach', des: '类似于 for 循环', demo: 'arr.forEach((item, index) => {...});' },
      {
        name: '.map',
        des: '返回一个新数组结果',
        demo: 'arr.map((item, index) => { return item.code });',
      },
      { name: '.filter', des: '返回一个过滤后的结果数组', demo: "arr.filter(item=> item.code=='001' );" },
      { name: '.sort', des: '对输入数组进行排序', demo: 'arr.sort((a, b) => a - b);' },
      {
        name: '.concat',
        des: '将所有值合并到一个结果数组中',
        demo: "const letters = ['a', 'b', 'c'];const numbers = [1, 2, 3];letters.concat(numbers);// ['a', 'b', 'c', 1, 2, 3]",
      },
      {
        name: '.every',
        des: '测试输入数组中的所有元素是否都通过了实现的条件。它返回一个布尔值',
        demo: 'const arr1 = [89, 0, -4, 34, -1, 10];arr1.every(arrItem => arrItem >= 0);// false',
      },
      {
        name: '.some',
        des: '类似every,不同之处在于我们检查输入数组的所有元素的条件，如果有任何元素满足条件，则返回 true',
      },
      {
        name: '.includes',
        des: '查输入数组是否在其条目中包含某个值，并返回一个布尔值',
        demo: "const arr = [1, '2', 3, 4, 5];console.log(arr.includes('2'));//true",
      },
      {
        name: '.join',
        des: '通过连接输入数组中的所有条目来返回一个新字符串',
        demo: "const arr = ['Hello', 'World', '!'];arr.join(', ');  // 'Hello, World, !'",
      },
      {
        name: '.find',
        des: '查找数组中符合条件的第一个元素',
        demo: 'const arr = [5, 10, 100, 12, 8, 130, 44];arr.find(a=>a==5);//5',
      },
      { name: '.findIndex', des: '查找数组中符合条件的第一个元素的索引' },
      {
        name: '.indexOf',
        des: '查找给定元素的索引',
        demo: 'const arr = [5, 10, 100, 12, 8, 130, 44];arr.indexOf(12);//3',
      },
      { name: '.splice', des: '删除或替换现有项目和/或添加新项目来更改数组的内容' },
      {
        name: '.push',
        des: '将一个或多个（任何类型的）项目添加到数组的末尾',
        demo: "const animals = ['cats', 'rats', 'sheep'];animals.push('cows');",
      },
    ],
  },
]

export const platformFunctions: readonly PlatformFunction[] = [
  {
    cfxname: '获取查询结果集(Array)',
    cfxcode: 'QueryData',
    parainfo: ['strsql', 'para=01,para2=37,...'],
    des: "根据SQL语句返回查询结果集,类型为数组，例如 [{code:'001',name:'a'},{code:'002',name:'b'}] 例如 let arr = JSON.parse(zolva.QueryData(' select cpercode,cpername from person where cdepcode=@dep ','dep=001'))",
  },
  {
    cfxname: '执行SQL语句',
    cfxcode: 'RunSql',
    parainfo: ['sql', 'para=01,para2=37,...'],
    des: "执行SQL，系统自动判断是否存储过程，sql参数通过第二个参数传递，逗号隔开，返回值:{bsuc:true/false,msg:'错误信息'}",
  },
  {
    cfxname: '记录自定义日志',
    cfxcode: 'LogInfo',
    parainfo: '日志内容',
    des: '系统自动在logfile目录下_debug文件生成自定义信息',
  },
  {
    cfxname: '记录公式日志',
    cfxcode: 'LogFormula',
    parainfo: '日志内容',
    des: '系统自动在logfile目录下_debug文件生成完整公式记录',
  },
  { cfxname: 'Json序列化', cfxcode: 'ToJson', parainfo: 'object', des: '仅限于序列化C#对象' },
]

const signs = ['>', '>=', '<', '<=', '=', '(', ')', '&&', '||', '+', '-', '*', '/']

export const comparelist: readonly { text: string; inserts: string }[] = [
  ...signs.map((sign) => ({ text: sign, inserts: sign })),
  { text: 'if', inserts: 'if(){\n \n}\n' },
  { text: 'else', inserts: 'else{\n \n}\n' },
  { text: 'let', inserts: 'let ' },
]
