#pragma once

class CHostedDtm;
class CSimulatedPositioner;
class CStory;

// What a user does with the device, through a DTM that is connected with it.
void ShowDevice(const CStory& story, const CHostedDtm& dtm, CSimulatedPositioner& positioner);
