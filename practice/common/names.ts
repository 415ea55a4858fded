// Invented names. Each part stands with its pinyin initials, by which users search.

const companies =
  parts(`东岭DL 西隰XX 南屿NY 北垣BY 重峦CL 长汀CT 青岚QL 云渡YD 海晏HY 金麓JL 银滩YT 石楠SN 松涧SJ 竹溪ZX 梅坞MW
兰皋LG 鹤汀HT 鹿鸣LM 雁栖YQ 龙湫LQ 凤梧FW 麟川LC 玄圃XP 朱崖ZY 白榆BY 苍梧CW 碧落BL 丹霄DX 紫陌ZM 玉衡YH 瑶光YG 天枢TS 璇玑XJ 开阳KY
望舒WS 羲和XH 扶摇FY 沧浪CL 澄江CJ 浣溪HX 潇湘XX 洞庭DT 岱宗DZ 衡岳HY 嵩阳SY 崆峒KT 祁连QL 昆仑KL 阴山YS 贺兰HL 漠河MH 弱水RS 星野XY
月牙YY 晨曦CX 暮云MY 春山CS 秋水QS 夏荷XH 冬青DQ 霜林SL 雪原XY 雨田YT`);

/** What companies do: their industries. */
export const trades =
  parts(`银行YH 药业YY 科技KJ 重工ZG 能源NY 电子DZ 传媒CM 食品SP 航运HY 建材JC 智造ZZ 乐器YQ 股份GF 精工JG 化学HX 生物SW
医疗YL 器械QX 软件RJ 通信TX 光电GD 半导BD 材料CL 钢铁GT 有色YS 煤业MY 油气YQ 电力DL 环保HB 水务SW 燃气RQ 高速GS 港口GK 机场JC 物流WL
汽车QC 轮胎LT 家居JJ 家电JD 服饰FS 纺织FZ 纸业ZY 印刷YS 包装BZ 酒业JY 乳业RY 农业NY 种业ZY 牧业MY 渔业YY 地产DC 建设JS 园林YL 设计SJ
证券ZQ 保险BX 信托XT 期货QH 租赁ZL 教育JY 文旅WL 影视YS 游戏YX 体育TY 零售LS 百货BH 超市CS 餐饮CY 酒店JD 数据SJ 云计YJ 安防AF 仪表YB
机床JC 轴承ZC 电缆DL 电池DC 风电FD 光伏GF 核电HD 氢能QN 船舶CB 航空HK 航天HT 卫星WX 导航DH 芯片XP`);

const themes =
  parts(`红利HL 价值JZ 成长CZ 低波DB 质量ZL 央企YQ 民企MQ 龙头LT 消费XF 医药YY 科创KC 军工JG 银行YH 券商QS 地产DC 基建JJ
煤炭MT 有色YS 钢铁GT 化工HG 新能XN 光伏GF 电池DC 汽车QC 家电JD 食品SP 农业NY 养殖YZ 旅游LY 传媒CM 游戏YX 软件RJ 通信TX 芯片XP 机器JQ
人工RG 云算YS 数据SJ 黄金HJ 豆粕DP 国债GZ 信用XY 转债ZZ 短融DR 恒科HK 港股GG 东盟DM 沙特ST 德国DG 日经RJ`);

export interface Name {
  name: string;
  spell: string;
}

/** One of some 6,000 companies. */
export function companyName(index: number): Name {
  const place = companies[index % companies.length]!;
  // The trade changes only when all places have been used: index 0 is 东岭银行, index 1 is 西隰银行.
  // Beyond places times trades the names repeat.
  const trade = trades[Math.floor(index / companies.length) % trades.length]!;
  return { name: place.name + trade.name, spell: place.spell + trade.spell };
}

/** What a bond or fund calls its issuer. */
export function issuerName(index: number): Name {
  // This is the entry of the list itself, not a copy; changing it would change every name made
  // from it later.
  return companies[index % companies.length]!;
}

export function fundName(index: number, suffix: string): Name {
  const theme = themes[Math.floor(index / companies.length) % themes.length]!;
  const issuer = issuerName(index);
  // Counts how often all pairs of issuer and theme have been used up. Round 0 keeps the suffix as
  // it is, round 1 adds A, round 2 adds B, so 'ETF' becomes 'ETFA' and the names stay distinct.
  const round = Math.floor(index / companies.length / themes.length);
  const ending = round ? suffix + String.fromCharCode(64 + round) : suffix;
  return { name: issuer.name + theme.name + ending, spell: issuer.spell + theme.spell + ending };
}

function parts(text: string): Name[] {
  // A name has to be exactly two characters, and whatever follows is its initials: 东岭DL gives 东岭
  // and DL. Line breaks part the entries as blanks do, but a blank at either end of the text would
  // add an empty name.
  return text.split(/\s+/).map((part) => ({ name: part.slice(0, 2), spell: part.slice(2) }));
}
