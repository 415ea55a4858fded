/*
 * Checks the two steps that single out a physical adapter: parsing the Windows listing into
 * records, and filtering addresses with their help. The parser runs on a bilingual sample, while
 * the filter gets hand-made addresses and records, so each step is tested without the other.
 */
import { expect, it } from 'vitest';
import { type AdapterRecord, choosePhysical, parseAdapterListing } from './network-adapters';

const listing = `
Windows IP 配置

   主机名  . . . . . . . . . . . . . : DESK

以太网适配器 以太网:

   连接特定的 DNS 后缀 . . . . . . . :
   描述. . . . . . . . . . . . . . . : Intel(R) Ethernet I219
   物理地址. . . . . . . . . . . . . : 8C-EC-4B-01-02-03
   IPv4 地址 . . . . . . . . . . . . : 192.168.1.20(首选)
   DNS 服务器  . . . . . . . . . . . : 192.168.1.1
                                       8.8.8.8

Ethernet adapter VPN:

   Description . . . . . . . . . . . : Corp VPN Adapter
   Physical Address. . . . . . . . . : 02-11-22-33-44-55
`;

it('reads the Windows listing in both languages', () => {
  const records = parseAdapterListing(listing.replaceAll('\n', '\r\n'));
  expect(records).toHaveLength(2);
  expect(records[0]).toMatchObject({ desc: 'Intel(R) Ethernet I219', mac: '8c:ec:4b:01:02:03', dnsSuffix: '' });
  expect(records[1]).toMatchObject({ desc: 'Corp VPN Adapter', mac: '02:11:22:33:44:55' });
  // A record closes at its physical address, so the lines after it fall into the next one: the
  // first adapter's IPv4 and DNS stand beside the VPN's MAC. Only `mac` and `desc` may be read as
  // a pair.
  expect(records[1]).toMatchObject({ ipv4: '192.168.1.20', isMain: true, dns: ['192.168.1.1', '8.8.8.8'] });
});

const address = (mac: string, rest = {}) => ({ address: '10.0.0.1', family: 'IPv4', mac, internal: false, ...rest });
const wired = address('8c:ec:4b:01:02:03');
const wireless = address('8c:ec:4b:01:02:04');
const vpn = address('02:11:22:33:44:55');
const vmware = address('00:50:56:C0:00:08');
const loopback = address('00:00:00:00:00:00', { internal: true });
/**
 * The wired adapter has no record here; without a description it counts as physical and is kept.
 */
const records: AdapterRecord[] = [
  { mac: vpn.mac, desc: 'Corp VPN Adapter' },
  { mac: wireless.mac, desc: 'Wi-Fi 6 AX201' },
];

// The first two rows and the last return before the listing is read, as fewer than two candidates
// remain. The lone VMware address even escapes the MAC prefix check, which needs two addresses to
// start.
it.each([
  ['the only one, whatever it is', [loopback, vmware], undefined, [vmware]],
  ['the physical one beside a virtual machine', [vmware, wired], undefined, [wired]],
  ['the first, where descriptions are missing', [wired, wireless], undefined, [wired]],
  ['all but the VPN', [vpn, wireless, wired], records, [wireless, wired]],
  ['none of another family', [address(wired.mac, { family: 'IPv6' })], undefined, []],
])('chooses %s', (_name, addresses, known, chosen) => {
  expect(
    choosePhysical(
      addresses,
      'IPv4',
      () => known,
      () => expect.unreachable(),
    ),
  ).toEqual(chosen);
});

// A listing that throws differs from one that is missing: the error is reported once and both
// adapters stay, where `undefined` would leave only the first.
it('keeps all physical ones when the listing fails', () => {
  const errors: unknown[] = [];
  const fail = () => {
    throw new Error('no ipconfig');
  };
  expect(choosePhysical([wired, wireless], 'IPv4', fail, (error) => errors.push(error))).toEqual([wired, wireless]);
  expect(errors).toHaveLength(1);
});
