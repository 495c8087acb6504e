/** Whether a connected peer goes through a relay. Undefined when its statistics can't be read. */
export async function pathOf(peer: RTCPeerConnection): Promise<'relay' | 'direct' | undefined> {
  try {
    const stats = await peer.getStats();
    let pairId = '';
    stats.forEach((entry) => {
      if (entry.type === 'transport') pairId = entry.selectedCandidatePairId ?? pairId;
    });
    const pair = stats.get(pairId);
    const candidates = [pair?.localCandidateId, pair?.remoteCandidateId].map((id) => stats.get(id));
    return candidates.some((candidate) => candidate?.candidateType === 'relay')
      ? 'relay'
      : 'direct';
  } catch {
    return undefined;
  }
}
