import { expect, test, vi } from 'vitest';
import { requestCreateZombies, requestZombieList } from './zombieApi';
import { createZombies, listZombieUserIDs } from './zombies';

vi.mock('./zombieApi');

const lists = (...userIDs: string[]) =>
  vi
    .mocked(requestZombieList)
    .mockResolvedValue({ data: { accounts: userIDs.map((userID) => ({ userID })) } } as never);

test('accounts whose making got no answer are found, not made twice', async () => {
  lists('a');
  await listZombieUserIDs();
  vi.mocked(requestCreateZombies).mockRejectedValue(new Error('Network Error'));
  lists('a', 'b', 'c');
  await expect(createZombies(2)).resolves.toMatchObject({ total: 2 });
  await expect(createZombies(2)).rejects.toThrow('Network Error');
  vi.mocked(requestCreateZombies).mockRejectedValue({ errCode: 20401 });
  lists('a', 'b', 'c', 'd', 'e');
  await expect(createZombies(2)).rejects.toMatchObject({ errCode: 20401 });
});
