const peoples =
  '壮|回|维吾尔|藏|蒙古|苗|彝|布依|侗|土家|朝鲜|哈尼|傣|白|景颇|傈僳|羌|哈萨克|柯尔克孜|满|瑶|土|黎|畲|水|佤|撒拉|东乡|' +
  '保安|裕固|锡伯|达斡尔|鄂温克|仫佬|毛南|仡佬|拉祜|纳西|独龙|怒|布朗|普米|塔吉克|各'
const fullName = new RegExp(
  `^(.{2,}?)(?:(?:(?:${peoples})族?)*自治[区州县旗]|特别行政区|地区|省|市|盟|县|区|旗)$`,
)
const shortName = (name: string) => fullName.exec(name)?.[1] ?? name

/** Finds regions whose names are written in full or in short, and those whose rank has changed: "昌都市", "昌都地区". */
export function regionFinder(regions: Iterable<string>): (name: string) => string | undefined {
  const names = new Set(regions)
  const byShortName = new Map<string, string | undefined>()
  for (const name of names) {
    const short = shortName(name)
    byShortName.set(short, byShortName.has(short) ? undefined : name)
  }
  return (name) => {
    const short = shortName(name)
    return [name, short].find((form) => names.has(form)) ?? byShortName.get(short)
  }
}
