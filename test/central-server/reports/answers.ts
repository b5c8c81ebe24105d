import { moneyAnswers } from './money';
import type { ReportAnswers } from './facts';
import { offerAnswers } from './offers';
import { orderRowAnswers } from './order-rows';
import { peopleAnswers } from './people';
import { productAnswers } from './products';

/** What the server says to each question, as the tablet reads it. */
export const REPORTS: ReportAnswers = {
  ...moneyAnswers,
  ...offerAnswers,
  ...orderRowAnswers,
  ...peopleAnswers,
  ...productAnswers,
};
