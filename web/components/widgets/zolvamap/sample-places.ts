/** What is known about places while there is no map service. */
export const samplePlaces = [
  { name: '云砚市政务中心', address: '云砚市东湖区政务路1号', point: [116.397, 39.918] },
  { name: '云砚火车站', address: '云砚市城南区站前广场', point: [116.427, 39.903] },
  { name: '松涛物流园', address: '云砚市西岭区松涛路88号', point: [116.342, 39.931] },
  { name: '北泽工业区', address: '北泽市高新区创业大道16号', point: [116.403, 39.972] },
  { name: '南岭会展中心', address: '南岭市滨江区会展路9号', point: [116.381, 39.862] },
] as const
