#pragma once

class CStory;

// Shows the way from a DTM to its device and back, with the sample device model and the simulated positioner.
void ShowDevice(const CStory& story);
