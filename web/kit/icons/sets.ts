/** An icon that designs name by its class. */
export interface Icon {
  /**
   * The whole class, prefix included, such as `qelu-common-sousuo`. Designs refer to an icon by
   * it, so renaming one here leaves the designs that use it without a drawing, whereas its shape
   * and title can change freely. The prefix keeps sets apart that use the same name: `wendang` is
   * `files` under `qelu-` and `file-text` under `qelu-common-`. The name need not tell what is
   * drawn, as `RectangleCopy7` shows, which is a paperclip.
   */
  className: string
  /** The drawing's name in the shape library; an asterisk at its end fills the drawing. */
  shape: string
  /**
   * What people read, and no key: `附件` stands in the first set and in the second, under two
   * classes. It can't contain a space, since `icons` splits its lines there. Additions therefore
   * stand in full-width brackets directly behind the word, as in `清单（详细）`.
   */
  title: string
}

export interface IconSet {
  /** The sheet's file name, which pages link. */
  sheet: string
  /**
   * The set's name for people, such as `餐饮`. It is independent of `sheet` and of the prefix of the
   * classes, so it can be reworded without touching either.
   */
  title: string
  /**
   * In the order of the lines they are written in. Several may share a shape: `shoucang` and
   * `jiaxingshoucang` are both `star`, and `jiaxingshoucangtianchong` is the same one filled. Look
   * an icon up by its class, then, and not by its shape.
   */
  icons: Icon[]
}

/** One icon a line: the class name behind the prefix, the shape, the name that users read. */
function icons(prefix: string, lines: string): Icon[] {
  // The lists begin with a line break behind the backtick. Without the first `trim`, that would
  // count as a line and give an icon whose class is the bare prefix, with no shape and no title.
  // An empty line between two icons still does so, and an empty list gives one such icon in place
  // of none. Keep the lines of a list together.
  return lines
    .trim()
    .split('\n')
    .map((line) => {
      // The inner `trim` takes off the indentation, which would otherwise yield an empty first
      // part and move the name into the shape's place. Any run of spaces divides, so columns may
      // be aligned. Parts after the third are dropped: a title of two words would keep the first
      // one. Where a part is missing, it becomes an empty string and nothing throws, so a
      // forgotten shape shifts the title into `shape` and leaves `title` empty.
      const [name = '', shape = '', title = ''] = line.trim().split(/\s+/)
      // Nothing is put between prefix and name, so the prefix has to bring its own hyphen: `qelu-`
      // and `kehu` make `qelu-kehu`. An asterisk stays in the shape: `zantianchong thumbs-up* 已赞`
      // gives `thumbs-up*`, and whoever looks the drawing up has to take the sign off first and
      // fill the shape.
      return { className: prefix + name, shape, title }
    })
}

/**
 * Built once, when the module loads, and shared by everybody who imports it: copy a list before
 * sorting or filtering it in place. The first prefix, `qelu-`, also begins the classes of the
 * other three sets. To find the set of a class, compare whole classes or try the longer prefixes
 * first, and give no icon of the first set a name that starts with `common-`, `food-` or
 * `traffic-`. `toolIcons` is not in this list, so code that needs the sheets of both has to take
 * it in addition. Shapes are plain strings, and the compiler doesn't notice a misspelt one.
 */
export const iconSets: IconSet[] = [
  {
    sheet: 'iconfont',
    title: '模块',
    icons: icons(
      'qelu-',
      `
      RectangleCopy7 paperclip 附件
      RectangleCopy16 box 方块
      RectangleCopy200 megaphone 跑马灯
      RectangleCopy211 clock 时钟
      gongzuotai layout-dashboard 工作台
      menhu panels-top-left 门户
      xiaoshou trending-up 销售
      xiaoshoudingdan clipboard-list 销售订单
      baojia badge-percent 报价
      kehu handshake 客户
      caigou shopping-cart 采购
      caigoudingdan clipboard-check 采购订单
      gongyingshang truck 供应商
      kucun warehouse 库存
      ruku package-plus 入库
      chuku package-minus 出库
      pandian package-search 盘点
      diaobo arrow-left-right 调拨
      shangpin package 商品
      wuliao boxes 物料
      shengchan factory 生产
      gongyi workflow 工艺
      gongdan clipboard-pen 工单
      paichan calendar-range 排产
      zhiliang badge-check 质量
      jianyan microscope 检验
      shebei cog 设备
      weixiu wrench 维修
      dianjian list-checks 点检
      xiangmu folder-kanban 项目
      renwu square-check 任务
      jindu chart-gantt 进度
      hetong file-signature 合同
      caiwu wallet 财务
      zongzhang book-open 总账
      yingshou hand-coins 应收
      yingfu banknote 应付
      chuna landmark 出纳
      fapiao receipt-text 发票
      baoxiao receipt-japanese-yen 报销
      yusuan calculator 预算
      chengben coins 成本
      gudingzichan building 固定资产
      shuiwu scale 税务
      renshi users 人事
      zuzhi network 组织
      kaoqin calendar-check 考勤
      qingjia calendar-x 请假
      xinchou badge-japanese-yen 薪酬
      zhaopin user-search 招聘
      peixun graduation-cap 培训
      jixiao target 绩效
      xingzheng briefcase 行政
      yongche car 用车
      huiyi presentation 会议
      gonggao megaphone 公告
      zhishi library 知识
      wendang files 文档
      liucheng git-branch 流程
      shenpi stamp 审批
      baobiao chart-column 报表
      daping monitor 大屏
      shujuzhongxin database 数据中心
      jicheng plug 集成
      xitong settings 系统
      quanxian shield-check 权限
      rizhi scroll-text 日志`,
    ),
  },
  {
    sheet: 'iconfont-common',
    title: '通用',
    icons: icons(
      'qelu-common-',
      `
      fenleiorguangchangorqita layout-grid 分类
      yingyongchengxu-xianxing app-window 应用程序
      icon_yingyongguanli columns-2 应用管理
      mobankuangjia-xianxing panels-top-left 页面框架
      fenzuguanli group 分组管理
      biaodanzujian-anniu rectangle-ellipsis 按钮
      biaodanzujian-shurukuang text-cursor-input 输入框
      biaodanzujian-xialakuang square-chevron-down 下拉框
      biaodanzujian-biaoge table 表格
      biaodanzujian-biaoge1 file-spreadsheet 电子表格
      gongyezujian-kaiguan toggle-right 开关
      kongjianyixuan square-check 已选
      xingzhuang-tuoyuanxing circle-dot 椭圆形
      xingzhuang-wenzi type 文字
      xian minus 线
      ditu-youxia-suofang separator-horizontal 分割线
      liebiao list 列表
      qingdan file-text 清单
      qingdantianchong list-checks 清单（详细）
      icon_wangye list-tree 网页
      icon_rukou log-in 入口
      icon_shiyongwendang text 使用文档
      xinwenzixun-xianxing newspaper 新闻资讯
      yinhangqia-xianxing credit-card 卡片
      guochengjiankong-duopingxianshi gallery-horizontal 多屏显示
      guizeyinqing workflow 规则引擎
      hezuohuobanmiyueguanli key-round 合作伙伴密钥
      hezuoguanxi-xianxing shield-check 合作关系
      huowudui1 layers 货物堆
      shouye-xiangmushishi panel-left 项目实施
      shouye-yulixiang grid-3x3 宫格
      danganziliao-qitaziliao copy 档案资料
      rili-xianxing-xi calendar 日历
      ziyuan-xianxing database 资源
      kaifa-xianxing code 开发
      jiesuan file-output 结算
      jiesuan-xianxing file-input 结算（线性）
      get link 关联
      moshubang wand-sparkles 魔术棒
      shaixuanguolv funnel 筛选过滤
      shenpitixing-xiaoxiliebiao message-square-text 审批提醒
      zitiyanse tag 标签颜色
      zitiyulan scan-eye 预览
      zuzhixiaxia corner-down-right 组织下级
      quan circle 圈
      erweima qr-code 二维码
      tupian1 image 图片
      xinfeng mail 信封
      bianji1 square-pen 编辑
      sousuo-xianxing search 搜索
      chaxun text-search 查询
      suo lock 锁
      guanbi x 关闭
      tianjia plus 添加
      fenxiang share-2 分享
      yunduanxiazai cloud-download 云端下载
      shoucang star 收藏
      jiaxingshoucang star 加星收藏
      jiaxingshoucangtianchong star* 已加星收藏
      zan thumbs-up 赞
      zantianchong thumbs-up* 已赞
      sousuo search 搜索（简）
      bianji pencil 编辑（笔）
      shanchu trash-2 删除
      baocun save 保存
      fuzhi copy 复制
      niantie clipboard-paste 粘贴
      jianqie scissors 剪切
      chexiao undo-2 撤销
      chongzuo redo-2 重做
      shuaxin refresh-cw 刷新
      xinzeng circle-plus 新增
      jianshao circle-minus 减少
      queding check 确定
      wancheng circle-check 完成
      cuowu circle-x 错误
      jinggao triangle-alert 警告
      tishi info 提示
      bangzhu circle-question-mark 帮助
      jinzhi ban 禁止
      shezhi settings 设置
      gongju wrench 工具
      gengduo ellipsis 更多
      caidan menu 菜单
      shouye house 首页
      fanhui arrow-left 返回
      qianjin arrow-right 前进
      shang chevron-up 上
      xia chevron-down 下
      zuo chevron-left 左
      you chevron-right 右
      paixu arrow-up-down 排序
      tuozhuai grip-vertical 拖拽
      zhankai unfold-vertical 展开
      shouqi fold-vertical 收起
      quanping maximize 全屏
      tuichuquanping minimize 退出全屏
      fangda zoom-in 放大
      shiyingkuandu move-horizontal 适应宽度
      suoxiao zoom-out 缩小
      shangchuan upload 上传
      xiazai download 下载
      daoru import 导入
      daochu file-down 导出
      dayin printer 打印
      saoma scan-line 扫码
      tiaoxingma barcode 条形码
      paizhao camera 拍照
      luxiang video 录像
      luyin mic 录音
      yinliang volume-2 音量
      bofang circle-play 播放
      zanting circle-pause 暂停
      lianjie link 链接
      waibulianjie external-link 外部链接
      fujian paperclip 附件
      wenjian file 文件
      wenjianjia folder 文件夹
      dakaiwenjianjia folder-open 打开的文件夹
      wendang file-text 文档
      tupian images 图片集
      rili calendar-days 日历（日）
      shijian clock 时间
      lishi history 历史
      naozhong alarm-clock 闹钟
      daojishi timer 倒计时
      yonghu user 用户
      yonghuzu users 用户组
      tianjiayonghu user-plus 添加用户
      tongxunlu contact 通讯录
      zuzhijigou network 组织机构
      gongsi building-2 公司
      dianhua phone 电话
      shouji smartphone 手机
      diannao monitor 电脑
      youjian mail-open 邮件
      fasong send 发送
      xiaoxi message-square 消息
      pinglun message-circle-more 评论
      tongzhi bell 通知
      tongzhiguanbi bell-off 关闭通知
      kefu headset 客服
      weizhi map-pin 位置
      ditu map 地图
      daohang navigation 导航
      diqiu globe 地球
      yuyan languages 语言
      jiesuo lock-open 解锁
      yaoshi key-round 钥匙
      anquan shield 安全
      zhiwen fingerprint 指纹
      denglu log-in 登录
      tuichu log-out 退出
      kaiguanji power 开关机
      kejian eye 可见
      yincang eye-off 隐藏
      aixin heart 爱心
      qizhi flag 旗帜
      biaoqian tags 标签
      shuqian bookmark 书签
      tuding pin 图钉
      jiangbei trophy 奖杯
      liwu gift 礼物
      huo flame 热门
      shandian zap 闪电
      dengpao lightbulb 灯泡
      zhuti palette 主题
      taiyang sun 太阳
      yueliang moon 月亮
      yun cloud 云
      fuwuqi server 服务器
      shujuku database 数据库
      daima code-xml 代码
      api braces 接口
      jiqiren bot 机器人
      xinpian cpu 芯片
      wifi wifi 无线网络
      chatou plug 插头
      zhuzhuangtu chart-column 柱状图
      zhexiantu chart-line 折线图
      bingtu chart-pie 饼图
      mianjitu chart-area 面积图
      sandiantu chart-scatter 散点图
      yibiaopan gauge 仪表盘
      shangsheng trending-up 上升
      xiajiang trending-down 下降
      jisuanqi calculator 计算器
      qian circle-dollar-sign 钱
      renminbi japanese-yen 人民币
      yinhang landmark 银行
      qianbao wallet 钱包
      gouwuche shopping-cart 购物车
      gouwudai shopping-bag 购物袋
      dianpu store 店铺
      baoguo package 包裹
      huoche truck 货车
      cangku warehouse 仓库
      tianping scale 天平
      yinzhang stamp 印章
      qianming signature 签名
      zhengshu award 证书
      shu book-open 书
      biji notebook-pen 笔记
      buju layout-template 布局
      juzhong align-center-horizontal 居中
      tuceng layers-2 图层
      zujian blocks 组件
      liuchengtu git-fork 流程图
      jiazai loader-circle 加载`,
    ),
  },
  {
    sheet: 'iconfont-food',
    title: '餐饮',
    icons: icons(
      'qelu-food-',
      `
      canju utensils 餐具
      chushi chef-hat 厨师
      mifan soup 汤饭
      mianbao croissant 面包
      sanmingzhi sandwich 三明治
      hanbao hamburger 汉堡
      pisa pizza 披萨
      jidan egg 鸡蛋
      jitui drumstick 鸡腿
      niurou beef 牛肉
      yu fish 鱼
      xia shrimp 虾
      shucai carrot 蔬菜
      shala salad 沙拉
      pingguo apple 苹果
      putao grape 葡萄
      ningmeng citrus 柠檬
      yingtao cherry 樱桃
      dangao cake 蛋糕
      binggan cookie 饼干
      bingqilin ice-cream-cone 冰淇淋
      tangguo candy 糖果
      niunai milk 牛奶
      kafei coffee 咖啡
      yinliao cup-soda 饮料
      pijiu beer 啤酒
      hongjiu wine 红酒
      shui glass-water 水`,
    ),
  },
  {
    sheet: 'iconfont-traffic',
    title: '交通',
    icons: icons(
      'qelu-traffic-',
      `
      qiche car 汽车
      chuzuche car-taxi-front 出租车
      gongjiao bus 公交
      huoche truck 货车
      zixingche bike 自行车
      motuoche motorbike 摩托车
      huochetou train-front 火车
      ditie train-front-tunnel 地铁
      dianche tram-front 电车
      feiji plane 飞机
      qifei plane-takeoff 起飞
      jiangluo plane-landing 降落
      zhishengji helicopter 直升机
      lunchuan ship 轮船
      fanchuan sailboat 帆船
      jiuhuche ambulance 救护车
      chache forklift 叉车
      tuolaji tractor 拖拉机
      jiayouzhan fuel 加油站
      chongdianzhuang ev-charger 充电桩
      tingche circle-parking 停车
      honglvdeng traffic-cone 路障
      luxian route 路线
      lupai signpost 路牌
      xingli luggage 行李
      gaosu road 公路`,
    ),
  },
]

/** Icons of the design tools. The picker does not offer them. */
export const toolIcons: IconSet = {
  sheet: 'iconfont-modal',
  title: '工具',
  icons: icons(
    'icon-',
    `
    drag move 拖动
    trash trash-2 删除
    time clock 时间
    table table 表格
    input text-cursor-input 输入框
    date calendar 日期
    diy-com-textareat text-align-start 多行文本
    number hash 数字
    radio-active circle-dot 单选
    check-box square-check 多选
    select square-chevron-down 下拉框
    ad-icon-tooltip square-dashed 其他`,
  ),
}
