/**
 * Holds the whole assortment as data: each shelf is a group of goods that share category, unit,
 * supplier, cost and shelf life, with the goods themselves in one compact string. That string is
 * parsed into name, price and case size, and the shared fields are then copied to each product
 * made from it. One list stocks the shop, while the other only goes into the barcode library, so
 * its goods can be scanned as something new. The weighing units decide which goods are treated as
 * sold by weight.
 */
export interface Shelf {
  /**
   * Must be different for each shelf in shelves: a category record is added per shelf and its id
   * remembered under this name, so a repeated name would make two records and leave the products
   * with the later one. The shelves in unknownGoods do reuse names, which is fine because they
   * only pass the name on to the library. The yoghurt promotion looks up 酸奶 here.
   */
  category: string;
  /**
   * Decides how the goods are sold. A unit from weighingUnits makes them 'weight', with a number
   * for the scales and stock in tenths, such as 12.5. 份 makes them 'count', also with such a
   * number but with whole stock. Any other unit means packed goods with an EAN-13, and only these
   * come again under further brands in a larger shop. Each unit used in shelves also becomes a
   * product_units record.
   */
  unit: string;
  /**
   * Shelves may share a supplier: each different name becomes one record, numbered from S001 in
   * the order of first appearance. 自制 is the exception, for goods the shop makes itself, and gets
   * no record. It is empty in unknownGoods, where nothing reads it.
   */
  supplier: string;
  /** What the shop pays of the retail price. */
  cost: number;
  /** Days; none for goods that do not spoil. */
  shelfLife?: number;
  /** Name and price; 'x24': also sold by the case of 24. */
  goods: string;
}

/** By weight, with the number that the scales know instead of a barcode. */
export const weighingUnits = ['斤', '公斤', 'kg', '两'];

/**
 * The order matters. Scale numbers are handed out from the top, so the 22 fruits get 1001 to 1022
 * and 大白菜 gets 1023, and anything inserted shifts the numbers, barcodes and random stock after it.
 * The first six goods have to stay fruit, as the miniprogram orders begin with them. Some names
 * are looked up elsewhere and must remain: 可乐500ml, 巧克力脆皮雪糕 and 原味馕 for marketing, 鲜鸡蛋10枚 as the
 * recharge gift.
 */
export const shelves: readonly Shelf[] = [
  {
    category: '新鲜水果', unit: '斤', supplier: '果农合作社', cost: 0.62, shelfLife: 7,
    goods: `红富士苹果 6.8, 冰糖心苹果 8.8, 库尔勒香梨 7.5, 皇冠梨 4.5, 香蕉 3.6, 赣南脐橙 5.8, 沙糖桔 6.5, 蜜柚 3.2, 巨峰葡萄 8.9, 无核白葡萄 9.8, 哈密瓜 4.8,
      麒麟西瓜 2.8, 火龙果 7.9, 猕猴桃 8.5, 草莓 22, 车厘子 39.8, 芒果 9.9, 水蜜桃 8.6, 黄柠檬 9.5, 红石榴 10.8, 冬枣 12.8, 杏子 6.5`,
  },
  {
    category: '新鲜蔬菜', unit: '斤', supplier: '城北蔬菜批发', cost: 0.6, shelfLife: 4,
    goods: `大白菜 1.2, 小白菜 3.5, 菠菜 4.8, 生菜 4.5, 油麦菜 4.2, 上海青 3.8, 西兰花 5.9, 花菜 4.6, 西红柿 4.2, 黄瓜 3.9, 茄子 3.8, 青椒 4.5, 线椒 5.6, 土豆 2.2,
      胡萝卜 2.5, 白萝卜 1.6, 洋葱 1.8, 大葱 3.2, 生姜 9.8, 大蒜 6.5, 莲藕 6.8, 山药 7.5, 芹菜 3.4, 豆角 6.2, 南瓜 2.4, 冬瓜 1.8, 香菜 8.8, 韭菜 4.6`,
  },
  {
    category: '鲜肉', unit: 'kg', supplier: '牧场肉联', cost: 0.78, shelfLife: 3,
    goods: '羊腿肉 78, 羊排 82, 羊肉卷 88, 牛腱子 86, 牛腩 76, 牛里脊 98, 五花肉 36, 猪里脊 42, 猪排骨 52, 三黄鸡 28, 鸡翅中 46, 鸡胸肉 24, 鸭腿 26',
  },
  {
    category: '水产', unit: 'kg', supplier: '牧场肉联', cost: 0.75, shelfLife: 2,
    goods: '草鱼 22, 鲤鱼 18, 鲈鱼 48, 带鱼段 45, 基围虾 88, 花蛤 16, 鱿鱼 52',
  },
  {
    category: '干果炒货', unit: 'kg', supplier: '西域干果行', cost: 0.65, shelfLife: 180,
    goods: '薄皮核桃 36, 巴旦木 78, 开心果 96, 绿葡萄干 38, 黑加仑葡萄干 42, 若羌灰枣 32, 和田骏枣 45, 原味瓜子 22, 五香花生 20, 杏干 48, 无花果干 66',
  },
  {
    category: '散装粮豆', unit: '公斤', supplier: '丰年粮油', cost: 0.76, shelfLife: 240,
    goods: '散装大米 6.8, 小米 12, 绿豆 14, 红豆 16, 黄豆 9.6, 黑米 15, 玉米糁 7.2, 鹰嘴豆 18',
  },
  {
    category: '熟食现制', unit: '份', supplier: '自制', cost: 0.45, shelfLife: 1,
    goods: '凉皮 8, 椒麻鸡 28, 凉拌黄瓜 6, 卤鸡蛋 2, 烤包子 5, 抓饭 18, 拌面 16, 酸奶疙瘩 12',
  },
  {
    category: '烘焙', unit: '个', supplier: '自制', cost: 0.5, shelfLife: 3,
    goods: '原味馕 3, 芝麻馕 4, 油馕 5, 玫瑰花酱馕 8, 奶油面包 6, 红豆面包 5.5, 鸡蛋糕 4, 老面馒头 1.5',
  },
  {
    category: '饮料', unit: '瓶', supplier: '顺达饮品', cost: 0.68, shelfLife: 365,
    goods: `纯净水550ml 1.5 x24, 矿泉水500ml 2 x24, 矿泉水1.5L 3.5 x12, 可乐500ml 3 x24, 可乐2L 7.5 x6, 柠檬汽水500ml 3 x24, 橙味汽水500ml 3 x24,
      冰红茶500ml 3 x15, 绿茶500ml 3 x15, 茉莉花茶500ml 4 x15, 橙汁450ml 4.5 x15, 葡萄汁450ml 4.5 x15, 苹果醋260ml 5, 石榴汁300ml 8.8, 功能饮料250ml 6 x24,
      椰子汁1L 12.5, 核桃露240ml 4, 酸梅汤500ml 4.5, 苏打水400ml 3.5, 电解质水600ml 5.5 x15`,
  },
  {
    category: '乳品', unit: '盒', supplier: '草原乳品', cost: 0.76, shelfLife: 180,
    goods: `纯牛奶250ml 3.5 x24, 高钙牛奶250ml 4 x16, 纯牛奶1L 12.8 x12, 核桃牛奶250ml 3.8 x16, 儿童牛奶190ml 3.6 x16, 全脂奶粉400g 36, 奶酪棒100g 16.8,
      淡奶油200ml 12`,
  },
  {
    category: '酸奶', unit: '杯', supplier: '草原乳品', cost: 0.72, shelfLife: 21,
    goods: '原味酸奶180g 4.5, 草莓酸奶180g 4.8, 蓝莓酸奶180g 4.8, 老酸奶160g 5, 无糖酸奶200g 6.5, 蜂蜜酸奶180g 5.5, 燕麦酸奶200g 6',
  },
  {
    category: '啤酒', unit: '瓶', supplier: '顺达饮品', cost: 0.72, shelfLife: 365,
    goods: '清爽啤酒500ml 4 x12, 纯生啤酒500ml 8 x12, 黑啤500ml 9 x12, 小麦白啤500ml 10 x12, 无醇啤酒330ml 5 x24',
  },
  {
    category: '白酒红酒', unit: '瓶', supplier: '醇香酒业', cost: 0.7,
    goods: '高粱酒500ml 28, 浓香白酒500ml 68, 清香白酒475ml 45, 陈年白酒500ml 198, 干红葡萄酒750ml 58, 干白葡萄酒750ml 56, 米酒500ml 12.8, 黄酒500ml 18',
  },
  {
    category: '方便食品', unit: '袋', supplier: '好味食品', cost: 0.74, shelfLife: 180,
    goods: `红烧牛肉面 2.8 x24, 香辣牛肉面 2.8 x24, 老坛酸菜面 2.8 x24, 番茄鸡蛋面 2.8 x24, 干拌面 4.5, 螺蛳粉 9.9, 酸辣粉 6.8, 自热米饭 16.8, 火腿肠40g 1.5 x50,
      午餐肉罐头340g 18.8`,
  },
  {
    category: '休闲零食', unit: '袋', supplier: '好味食品', cost: 0.66, shelfLife: 240,
    goods: `原味薯片75g 6.5, 番茄薯片75g 6.5, 黄瓜薯片75g 6.5, 虾条80g 5, 锅巴100g 4.5, 海苔20g 9.9, 牛肉干100g 32, 豆腐干90g 4.8, 辣条106g 3.5, 话梅80g 6.8,
      山楂片100g 4.5, 果冻200g 6, 沙琪玛160g 7.8, 米饼150g 8.5, 锅盔120g 6.6, 每日坚果25g 5.8`,
  },
  {
    category: '饼干糕点', unit: '盒', supplier: '好味食品', cost: 0.67, shelfLife: 270,
    goods: '苏打饼干400g 12.8, 夹心饼干300g 11.5, 曲奇饼干450g 26, 威化饼干200g 9.8, 消化饼干300g 13.5, 蛋黄派240g 14.8, 巧克力派276g 16.5, 桃酥500g 15.8',
  },
  {
    category: '糖果巧克力', unit: '袋', supplier: '好味食品', cost: 0.65, shelfLife: 365,
    goods: '牛奶糖200g 12.8, 水果硬糖200g 9.8, 薄荷糖40g 6.5, 棉花糖150g 8.8, 黑巧克力80g 15.8, 牛奶巧克力80g 14.8, 花生酥糖250g 13.5, 口香糖30g 7',
  },
  {
    category: '大米面粉', unit: '袋', supplier: '丰年粮油', cost: 0.82, shelfLife: 365,
    goods: '东北大米5kg 36.8, 长粒香米5kg 42, 东北大米10kg 69, 高筋面粉5kg 28.8, 饺子粉5kg 29.8, 高筋面粉25kg 128, 挂面1kg 9.8, 拉条子专用粉10kg 56',
  },
  {
    category: '食用油', unit: '桶', supplier: '丰年粮油', cost: 0.86, shelfLife: 540,
    goods: '葵花籽油5L 75.8 x4, 花生油5L 139 x4, 大豆油5L 56.8 x4, 菜籽油5L 68 x4, 玉米油5L 72 x4, 橄榄油500ml 58, 红花籽油1.8L 49.8',
  },
  {
    category: '调味品', unit: '瓶', supplier: '丰年粮油', cost: 0.72, shelfLife: 540,
    goods: `生抽500ml 9.8 x12, 老抽500ml 10.8 x12, 陈醋420ml 6.8 x12, 白醋500ml 5.5, 料酒500ml 7.5, 蚝油510g 9.9, 番茄酱320g 8.8, 辣椒酱210g 9.5, 豆瓣酱500g 11.8,
      芝麻酱300g 16.8, 芝麻油220ml 18.8, 沙拉酱200g 9.8`,
  },
  {
    category: '干调', unit: '袋', supplier: '丰年粮油', cost: 0.6, shelfLife: 540,
    goods: `食用盐400g 2.5, 白砂糖500g 6.5, 红糖350g 8.8, 鸡精200g 9.9, 味精200g 6.8, 孜然粉50g 6.5, 花椒50g 7.8, 辣椒面100g 6.8, 八角50g 5.5, 十三香45g 4.5,
      淀粉300g 5.8, 火锅底料150g 12.8`,
  },
  {
    category: '冷冻食品', unit: '袋', supplier: '牧场肉联', cost: 0.72, shelfLife: 365,
    goods: '羊肉水饺500g 22.8, 韭菜鸡蛋水饺500g 15.8, 黑芝麻汤圆400g 12.8, 手抓饼900g 16.8, 鱼丸400g 18.8, 牛肉丸400g 26.8, 速冻玉米粒450g 9.8, 鸡米花500g 24.8',
  },
  {
    category: '雪糕', unit: '支', supplier: '草原乳品', cost: 0.62, shelfLife: 540,
    goods: '牛奶雪糕 2.5 x40, 巧克力脆皮雪糕 4 x30, 绿豆冰棍 1.5 x40, 蛋筒冰淇淋 5 x24, 奶砖 3 x36',
  },
  {
    category: '鸡蛋豆制品', unit: '盒', supplier: '城北蔬菜批发', cost: 0.8, shelfLife: 30,
    goods: '鲜鸡蛋10枚 11.8, 土鸡蛋10枚 18.8, 咸鸭蛋6枚 12.8, 皮蛋6枚 13.8, 嫩豆腐350g 3.5, 老豆腐400g 3.8, 豆腐皮250g 5.5',
  },
  {
    category: '纸品', unit: '提', supplier: '洁雅日化', cost: 0.7,
    goods: '抽纸6包 15.8 x10, 卷纸10卷 22.8 x8, 厨房纸2卷 12.8, 手帕纸10包 6.5, 湿巾80片 9.9, 卫生巾日用10片 8.8, 卫生巾夜用8片 9.8, 婴儿湿巾3包 26.8',
  },
  {
    category: '洗护用品', unit: '瓶', supplier: '洁雅日化', cost: 0.64,
    goods: '洗发水400ml 32.8, 护发素400ml 32.8, 沐浴露500ml 26.8, 洗手液500ml 12.8, 洗面奶100g 25.8, 护手霜60g 9.9, 花露水195ml 11.8, 润肤乳200ml 19.8',
  },
  {
    category: '口腔护理', unit: '支', supplier: '洁雅日化', cost: 0.62,
    goods: '薄荷牙膏120g 9.9, 美白牙膏120g 13.8, 儿童牙膏60g 12.8, 软毛牙刷 7.9, 儿童牙刷 8.8',
  },
  {
    category: '家庭清洁', unit: '瓶', supplier: '洁雅日化', cost: 0.65,
    goods: '洗衣液2kg 29.9 x6, 洗洁精1kg 9.9 x12, 洁厕液500ml 8.8, 84消毒液1L 7.5, 玻璃清洁剂500ml 11.8, 油污净500ml 15.8, 柔顺剂1L 19.8, 衣领净500ml 12.8',
  },
  {
    category: '日用百货', unit: '件', supplier: '义乌百货', cost: 0.55,
    goods: `垃圾袋30只 6.5, 保鲜膜30m 9.9, 保鲜袋100只 8.8, 一次性杯50只 7.5, 一次性筷20双 4.5, 毛巾 12.8, 拖把 29.8, 扫帚套装 25.8, 衣架10只 15.8, 晾衣夹20只 8.8,
      雨伞 29.9, 打火机 2, 5号电池4粒 10.8, 7号电池4粒 10.8, 插线板 39.8, 节能灯泡 15.8, 保温杯500ml 59.8, 玻璃杯 9.9, 菜刀 45.8, 砧板 35.8`,
  },
  {
    category: '文具', unit: '支', supplier: '义乌百货', cost: 0.5,
    goods: '黑色中性笔 2 x12, 红色中性笔 2 x12, 铅笔 1 x12, 记号笔 3.5, 荧光笔 3, 橡皮 1.5, 胶棒 3',
  },
];

/** In the central barcode library, and not yet in the shop: what a till learns when it scans them. */
export const unknownGoods: readonly Shelf[] = [
  {
    category: '饮料', unit: '瓶', supplier: '', cost: 0.7,
    goods: '杏汁300ml 7.8, 沙棘汁300ml 9.9, 奶茶450ml 6.5, 气泡水480ml 5',
  },
  {
    category: '休闲零食', unit: '袋', supplier: '', cost: 0.7,
    goods: '烤馕片100g 8.8, 玉米片90g 6.8, 芒果干80g 12.8, 鱼皮花生120g 7.5',
  },
];
