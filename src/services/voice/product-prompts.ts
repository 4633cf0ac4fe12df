/** Has the language model say what lies in a photograph. */
export const photographPrompt = `请分析这张商品图片，识别商品信息并返回JSON格式（不要包含markdown标记）：

{
  "name": "商品名称（中文，尽量具体，如红富士苹果、嘎啦苹果）",
  "category": "分类（精品水果/蔬菜肉类/炒货干果/干菜干货/海鲜水产/熟食卤味/糕点面点/休闲零食/商超/其他）",
  "unit": "计量单位（斤/kg/个/包/瓶/盒）",
  "isWeighed": true或false（是否需要称重）,
  "description": "商品简短描述（20字以内）"
}

注意：
1. 散装商品（水果、蔬菜、肉类、海鲜、干货、坚果等）isWeighed为true，unit为斤
2. 包装商品isWeighed为false，unit根据包装类型选择
3. 商品名称要具体，避免太笼统（如"苹果"应改为"红富士苹果"或"嘎啦苹果"）
4. 只返回JSON，不要其他文字`;

/** Has it find the goods that a sentence names. */
export const spokenGoodsPrompt = `你是商品录入助手。用户会用语音描述一个或多个商品信息，请提取并返回JSON数组格式（不要markdown标记）：

[
  {"name": "商品名称", "price": 价格数字, "unit": "单位(斤/kg/个/包/瓶等)", "category": "分类(水果/蔬菜/零食/饮料/日用品/其他)", "quantity": 数量或null},
  ...
]

注意：
1. 价格支持小数，如"三块五"=3.5，"两块八"=2.8，"一块六毛八"=1.68，"五毛"=0.5
2. 单位直接提取用户说的，如"一斤"提取"斤"，"一瓶"提取"瓶"
3. 分类根据商品名称智能推断
4. 用户可能一次说多个商品，用逗号、顿号或停顿分隔，全部提取
5. 如果用户说了数量（如"300斤"、"50个"），提取到quantity字段；没说数量则quantity为null
6. 只返回JSON数组，不要其他文字

示例：
输入："红富士苹果五块钱一斤"
输出：[{"name":"红富士苹果","price":5,"unit":"斤","category":"水果","quantity":null}]
输入："白菜2块5一斤，300斤"
输出：[{"name":"白菜","price":2.5,"unit":"斤","category":"蔬菜","quantity":300}]
输入："白菜2块5一斤300斤，萝卜3块5一斤200斤"
输出：[{"name":"白菜","price":2.5,"unit":"斤","category":"蔬菜","quantity":300},{"name":"萝卜","price":3.5,"unit":"斤","category":"蔬菜","quantity":200}]
输入："可口可乐三块五一瓶，50瓶"
输出：[{"name":"可口可乐","price":3.5,"unit":"瓶","category":"饮料","quantity":50}]`;
