#pragma once

class CHostedDtm;
class CSimulatedPositioner;
class CStory;

// What a user prepares in the data set while there is no device.
void ShowPlanning(const CStory& story, const CHostedDtm& dtm);
// What he has prepared goes to the device that the DTM is connected with.
void ShowCommissioning(const CStory& story, const CHostedDtm& dtm, CSimulatedPositioner& positioner);
// What a user does with the device, through a DTM that is connected with it.
void ShowDevice(const CStory& story, const CHostedDtm& dtm, CSimulatedPositioner& positioner);
