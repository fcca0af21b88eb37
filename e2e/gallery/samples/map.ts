/*
 * Shows regional output on a map twice, first with no area named, then with 山东 as `areaname`.
 * Clicking a region passes its name to `setAreaName`, and the button goes back to 中国.
 */
import type { Sample } from '../sample'

/**
 * The last group holds cities of 山东, so that the second map has values too; the others hold
 * regions one level up.
 */
const values: Record<string, number> = {
  ...{
    北京: 36100,
    上海: 38700,
    广东: 110760,
    江苏: 102700,
    山东: 73129,
    浙江: 64613,
    河南: 54997,
    四川: 48598,
  },
  ...{
    湖北: 43443,
    福建: 43903,
    湖南: 41781,
    安徽: 38680,
    河北: 36206,
    重庆: 25002,
    陕西: 26181,
    江西: 25691,
  },
  ...{
    新疆: 13797,
    西藏: 1902,
    青海: 3005,
    甘肃: 9016,
    内蒙古: 17359,
    黑龙江: 13698,
    吉林: 12311,
    辽宁: 25115,
  },
  ...{ 青岛市: 12400, 济南市: 10140, 烟台市: 7816, 潍坊市: 5872, 临沂市: 4805 },
}

const config = {
  type: 'map',
  height: 400,
  datasource: 'output',
  namefield: 'region',
  valuefield: 'amount',
  title: '各地产值',
  subtitle: '单位：亿元',
  formatter: '{b}<br/>{c} (亿元)',
  showvisulmap: true,
  visualmap: {
    min: 0,
    max: 0,
    text: ['高', '低'],
    inrange: { color: ['#e4edfb', '#7fa9ec', '#1f5fd0'] },
  },
  btntitle: '返回全国',
  btntype: 'primary',
  btnclickevent: "this.setAreaName('中国')",
  clickevent: 'this.setAreaName(para.name)',
}

/**
 * Gives one row per entry, the first with region 北京 and amount 36100.
 */
const remotedata = { output: Object.entries(values).map(([region, amount]) => ({ region, amount })) }

export const samples: Sample[] = [
  { config: { ...config, key: 'm1', name: 'map_1', repeat: 1, second: 1 }, remotedata, width: 640 },
  {
    config: {
      ...config,
      key: 'm2',
      name: 'map_2',
      areaname: '山东',
      defcolor: '#eef2f7',
      bordercolor: '#b9c1cd',
    },
    remotedata,
    width: 640,
  },
]
