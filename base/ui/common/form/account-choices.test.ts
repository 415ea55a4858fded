/*
 * Runs real `Asset` rows through the account picker's functions: first which accounts are offered
 * and in what order, then the tags that are added to finished options. The rows mix numbers and
 * texts in their ids, because both forms must match and sort alike.
 */
import { expect, it } from 'vitest';
import { Asset } from '../../../backend/common/base-info/assets';
import { accountChoices, withAccountTags } from './account-choices';

const accounts = [
  {
    projectid: '12',
    fundid: 2,
    exfundacct: '66012811',
    fundname: '云舟',
    projectname: '二号',
    pathtype: 'm',
    busiflag: '0',
  },
  { projectid: 9, fundid: '2', exfundacct: '66012807', fundname: '云舟', projectname: '一号', fundacctstatus: '0' },
  { projectid: 30, fundid: 1, exfundacct: '66013902', fundname: '澄海', projectname: '增强' },
].map((row) => new Asset(row));
const ids = (choices: readonly { value: unknown }[]) => choices.map(({ value }) => value);

it('stand by product and account, and only those that may be traded', () => {
  // Fund 1 comes before fund 2, and within fund 2 the number 9 before the text '12': compared as
  // texts, '12' would come first.
  expect(ids(accountChoices(accounts))).toEqual([30, 9, '12']);
  expect(ids(accountChoices(accounts, { sortByKey: ['exfundacct'] }))).toEqual([9, '12', 30]);
  expect(accountChoices(accounts, { tradable: [12, '30'], onFilter: ({ fundid }) => fundid === 2 })).toEqual([
    { value: '12', label: '66012811 云舟/二号' },
  ]);
});

it('tell what kind of account it is and why it can not trade', () => {
  const frozen = new Asset({ projectid: 7, busiflag: '3', pathtype: 'r', isFreeze: 1, fundacctstatus: '1' });
  const tags = (found: ReturnType<typeof withAccountTags>) =>
    found.map((choice) => choice.tags?.map((tag) => (typeof tag === 'string' ? tag : tag.text)).join());
  const options = [
    { value: '7', label: '' },
    { value: 12, label: '' },
    { value: 99, label: '' },
  ];
  // The number 12 finds the account whose id is the text '12'; 99 belongs to no account and gets
  // an empty list of tags.
  expect(tags(withAccountTags(options, [...accounts, frozen]))).toEqual(['信用,UFT,冻结,未激活', '普通,UF2.0', '']);
  expect(withAccountTags(options, [])).toEqual([]);
});
