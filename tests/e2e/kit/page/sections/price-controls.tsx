/*
 * Shows the price mode picker and the rise-and-fall area in the states a form can bring them to.
 * The first area is live: it reads the price state and writes it. The others have fixed prices but
 * share its setter, so a price picked in one of them turns up in the first.
 */
import { useState } from 'react';
import { PriceTypeSettings, RiseAndFallArea } from '../../../../../plugins/PBTrade/rules/page/price-controls';
import { Row } from '../row';

export const title = '价格方式与涨跌幅';

/**
 * The limits lie 1.00 either side of the close, so 10.4 below is a rise of 0.38 and 9.5 a fall of
 * 0.52.
 */
const quote = { closeprice: 10.02, maxrisevalue: 11.02, maxdownvalue: 9.02 };
const box = { width: 340 };

export default function PriceControls() {
  const [price, setPrice] = useState<unknown>(10.4);
  return (
    <>
      <Row what="限价">
        <div style={box}>
          <PriceTypeSettings />
        </div>
      </Row>
      <Row what="市价">
        <div style={box}>
          <PriceTypeSettings priceMode="1" />
        </div>
        <div style={box}>
          <PriceTypeSettings priceMode="1" useSTIPriceType />
        </div>
      </Row>
      <Row what="跟盘价">
        <div style={box}>
          <PriceTypeSettings priceMode="3" priceType="A" />
        </div>
      </Row>
      <Row what="涨跌幅">
        <RiseAndFallArea quoteDetail={quote} inputPrice={price} setPrice={setPrice} />
      </Row>
      <Row what="跌 / 平 / 无涨跌停 / 可转债">
        <RiseAndFallArea quoteDetail={quote} inputPrice={9.5} setPrice={setPrice} />
        <RiseAndFallArea quoteDetail={quote} inputPrice="" isQXAlgoAnyPrice setPrice={setPrice} />
        <RiseAndFallArea quoteDetail={{ closeprice: 10 }} inputPrice={9} setPrice={setPrice} />
        <RiseAndFallArea
          quoteDetail={{ closeprice: 108.75, maxrisevalue: 130.5, maxdownvalue: 87 }}
          inputPrice={130.5}
          stkType="C"
          setPrice={setPrice}
        />
      </Row>
    </>
  );
}
